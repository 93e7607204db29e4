import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { HeadName } from '../../heads'

const text = (name: string) => `device.nl2.${name}`

/** Steps in which a print is set up, by the names of the drawings. */
export const INK_SETUP = [
  { img: 'inkHeighten', text: text('ink_draw_heighten_tip.use_heighten') },
  { img: 'inkDraw', text: text('ink_draw_heighten_tip.use_baseboard') },
]

const BOARD = { [MODE.FREE_COMBINATION]: [text('board_tip')] }
const KNIFE = { ...BOARD, [MODE.KNIFE_COMBINE]: [text('board_tip')] }
const SAFETY = [text('laser_safety_tip')]

/** Notices of what the user has to look after with a head, by mode. */
const TIPS: Readonly<Record<HeadName, Readonly<Record<string, readonly string[] | undefined>>>> = {
  PRINTER: {
    [MODE.INK_PRINT]: ['before_ink_process_all', 'use_heighten', 'use_baseboard', 'tip_two'].map((name) =>
      text(`ink_draw_heighten_tip.${name}`),
    ),
    [MODE.FREE_COMBINATION]: [text('before_ink_process')],
  },
  BRUSH: {
    [MODE.BRUSH_PAINTING]: [text('brush_many_tip')],
    [MODE.FREE_COMBINATION]: [text('brush_many_tip')],
  },
  ACTIVE_PRESS: { ...BOARD, [MODE.PRESS_PRINT]: [text('board_tip')] },
  ACTIVE_DISC: KNIFE,
  ACTIVE_CUT: KNIFE,
  PASSIVE_KNIFE: KNIFE,
  LASER: {
    [MODE.LASER_PLANE]: SAFETY,
    [MODE.SCREEN_PRINT]: SAFETY,
    [MODE.FREE_COMBINATION]: SAFETY,
    [MODE.LASER_CYLINDER]: [...SAFETY, text('rotate_attachment')],
  },
}

export const tipsFor = (mode: string, heads: readonly HeadName[]): string[] => [
  ...new Set(heads.flatMap((head) => TIPS[head][mode] ?? [])),
]
