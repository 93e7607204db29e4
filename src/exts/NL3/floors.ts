import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { App, Message } from '@lathmere/framework'
import type { Parts } from './info'

/** The base board and a riser with a door close the machine from below. Not every mode has room for both. */
const FLAT: readonly string[] = [MODE.KNIFE_COMBINE, MODE.FREE_COMBINATION, MODE.SCREEN_PRINT]
const takesBoard = (mode?: string) => mode !== MODE.LASER_CYLINDER
const takesRiser = (mode?: string) => !mode || !FLAT.includes(mode)

/** Names what a mode takes. */
export const floorText = ({ text }: Pick<App, 'text'>, mode?: string): string =>
  [takesBoard(mode) && 'device.nl2.processing_baseboard', takesRiser(mode) && 'device.nl2.heighten']
    .flatMap((key) => (key ? [text(key)] : []))
    .join('/')

/** Why the machine is open from below, or closed by the wrong thing; nothing when all is well. */
export function floorFault(parts: Parts, app: Pick<App, 'text'>, mode?: string): Message | undefined {
  const { hasBaseBoard, hasRiser, isRiserClosed } = parts
  if (hasBaseBoard) return takesBoard(mode) ? undefined : { key: 'device.nl2.remove_baseboard' }
  if (!takesRiser(mode) || !hasRiser)
    return { key: 'device.nl2.border_heighten_tip', values: { boardOrHeighten: floorText(app, mode) } }
  return isRiserClosed ? undefined : { key: 'device.nl2.no_heighten_door' }
}
