/** A part that people open, or fit and take away. */
export interface Part {
  label: string
  /** Name of its report, and the words for there and away, or closed and open. */
  module: string
  words: readonly [isOn: string, isOff: string]
  info?: string
  /** Message of the machine when the head can't find home without it. */
  homing?: string
}

const CLOSED = ['CLOSE', 'OPEN'] as const
const PLUGGED = ['CONNECT', 'DISCONNECT'] as const

export const PARTS = {
  lid: { label: 'Lid closed', module: 'GAP', words: CLOSED, homing: 'GAP OPEN' },
  key: { label: 'USB key', module: 'MACHINE_LOCK', words: CLOSED, homing: 'MACHINE_LOCK OPEN' },
  board: { label: 'Base board', module: 'DRAWER', words: CLOSED, homing: 'DRAWER OPEN' },
  riser: { label: 'Riser', module: 'US_HEIGHT', words: PLUGGED },
  riserDoor: { label: 'Riser closed', module: 'US_HEIGHT', words: CLOSED, homing: 'HEIGHTENDOOR OPEN' },
  fan: { label: 'Exhaust fan', module: 'SMOKING_FAN', words: PLUGGED },
  purifier: { label: 'Purifier', module: 'BOARDS', words: PLUGGED, info: 'extperifier' },
  pump: { label: 'Air pump', module: 'BOARDS', words: PLUGGED, info: 'airassistV2_app' },
} satisfies Record<string, Part>

export type PartName = keyof typeof PARTS
export type Parts = Record<PartName, boolean>

/** Whether something closes the machine from below. */
export const hasFloor = ({ board, riser, riserDoor }: Parts): boolean => board || (riser && riserDoor)

/** What keeps the machine from working. */
export function missingPart(
  parts: Parts,
  { isOpen, burns }: { isOpen: boolean; burns: boolean },
): PartName | undefined {
  if (!parts.lid && !isOpen) return 'lid'
  if (!parts.key) return 'key'
  if (!hasFloor(parts)) return parts.riser ? 'riserDoor' : 'board'
  return burns && !parts.fan ? 'fan' : undefined
}
