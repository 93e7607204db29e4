import { HEAD_CODE, PROBE, TOOL_TYPE, type ToolType } from '@lathmere/common'

const { LASER, PRINTER, CUT, PRESS, DISC, KNIFE, PEN } = HEAD_CODE
export const LASER_CODES: readonly number[] = Object.values(LASER).flat()

/** Heads for elements, under the names that projects keep. */
export type HeadName = 'PRINTER' | 'BRUSH' | 'ACTIVE_PRESS' | 'ACTIVE_DISC' | 'ACTIVE_CUT' | 'PASSIVE_KNIFE' | 'LASER'

interface Head {
  /** Text key. */
  readonly label: string
  /** The machine powers or turns it. */
  readonly isActive: boolean
  /** Codes by which the machine tells that it is fitted. */
  readonly codes: readonly number[]
  readonly toolType: ToolType
  /** The order of what lies on one layer: the lowest is done first. */
  readonly order: number
  /** Blades, presses and pens are led along lines; by this number the kit knows how. */
  readonly tool?: number
  /** Its programs end with it. */
  readonly file: string
  /** Elements that differ in this value are worked one after the other. */
  readonly splitBy?: 'laser' | 'brush' | 'press'
  readonly picture?: string
}

const head = (label: string, order: number, file: string, codes: readonly number[], toolType: ToolType) => ({
  label,
  order,
  file,
  codes,
  toolType,
  isActive: true,
})

export const HEADS: Readonly<Record<HeadName, Head>> = {
  PRINTER: { ...head('device.nl2.ink_head', 1, 'print', [PRINTER], TOOL_TYPE.PRINTER), picture: 'activePrinter' },
  BRUSH: {
    ...head('device.nl2.passive_brush_head', 2, 'brush', [PEN], TOOL_TYPE.BRUSH),
    isActive: false,
    tool: 3,
    splitBy: 'brush',
  },
  ACTIVE_PRESS: {
    ...head('device.nl2.press_head', 3, 'active_press', [PRESS], TOOL_TYPE.KNIFE_DRIVING),
    tool: 4,
    splitBy: 'press',
    picture: 'activePress',
  },
  ACTIVE_DISC: {
    ...head('device.nl2.active_disc_knife', 4, 'active_disc', [DISC], TOOL_TYPE.KNIFE_DRIVING),
    tool: 5,
    picture: 'activeDiscKnife',
  },
  PASSIVE_KNIFE: {
    ...head('device.nl2.passive_knife_head', 5, 'passive_knife', [KNIFE], TOOL_TYPE.KNIFE_DRIVED),
    isActive: false,
    tool: 2,
    picture: 'passiveCut',
  },
  ACTIVE_CUT: {
    ...head('device.nl2.active_knife_head', 6, 'active_cut', [CUT], TOOL_TYPE.KNIFE_DRIVING),
    tool: 1,
    picture: 'activeKnife',
  },
  LASER: {
    ...head('device.nl2.laser_head', 7, 'laser', LASER_CODES, TOOL_TYPE.LASER),
    splitBy: 'laser',
    picture: 'activeLaser',
  },
}

/** The watts of a fitted laser; 0 for all other heads. */
export const wattsOf = (code: number): number =>
  Number(Object.entries(LASER).find(([, codes]) => (codes as readonly number[]).includes(code))?.[0] ?? 0)

/** The probe of the fitted head: not all have one. */
export function probeOf({ active, hasBaseBoard }: { active: number; hasBaseBoard?: boolean }) {
  if (LASER_CODES.includes(active)) return PROBE.laser
  if (active !== PRINTER) return undefined
  return hasBaseBoard ? PROBE.printer : PROBE.raisedPrinter
}
