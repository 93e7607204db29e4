/*
 * Holds the notices for each head by mode and collects those that apply to the heads of a job.
 * Heads that need the same notices share one row, and tipsFor merges the rows so that a shared
 * notice is shown once.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { HeadName } from '../../heads'

/** Steps in which a print is set up, by the names of the drawings. */
export const INK_SETUP = [
  { img: 'inkHeighten', text: 'device.nl2.ink_draw_heighten_tip.use_heighten' },
  { img: 'inkDraw', text: 'device.nl2.ink_draw_heighten_tip.use_baseboard' },
]

/**
 * Spread into the rows of the press and the knives, so a change here reaches all of them.
 */
const BOARD = { [MODE.FREE_COMBINATION]: ['device.nl2.board_tip'] }
const KNIFE = { ...BOARD, [MODE.KNIFE_COMBINE]: ['device.nl2.board_tip'] }
const SAFETY = ['device.nl2.laser_safety_tip']

/** Notices of what the user has to look after with a head, by mode. */
const TIPS: Readonly<Record<HeadName, Readonly<Record<string, readonly string[] | undefined>>>> = {
  PRINTER: {
    [MODE.INK_PRINT]: [
      'device.nl2.ink_draw_heighten_tip.before_ink_process_all',
      'device.nl2.ink_draw_heighten_tip.use_heighten',
      'device.nl2.ink_draw_heighten_tip.use_baseboard',
      'device.nl2.ink_draw_heighten_tip.tip_two',
    ],
    [MODE.FREE_COMBINATION]: ['device.nl2.before_ink_process'],
  },
  BRUSH: {
    [MODE.BRUSH_PAINTING]: ['device.nl2.brush_many_tip'],
    [MODE.FREE_COMBINATION]: ['device.nl2.brush_many_tip'],
  },
  ACTIVE_PRESS: { ...BOARD, [MODE.PRESS_PRINT]: ['device.nl2.board_tip'] },
  ACTIVE_DISC: KNIFE,
  ACTIVE_CUT: KNIFE,
  PASSIVE_KNIFE: KNIFE,
  LASER: {
    [MODE.LASER_PLANE]: SAFETY,
    [MODE.SCREEN_PRINT]: SAFETY,
    [MODE.FREE_COMBINATION]: SAFETY,
    [MODE.LASER_CYLINDER]: [...SAFETY, 'device.nl2.rotate_attachment'],
  },
}

/**
 * A head without notices for the mode adds nothing. ACTIVE_CUT and ACTIVE_DISC in free combination
 * both give the board tip, which the set reduces to one; the rest keep the order of the heads.
 */
export const tipsFor = (mode: string, heads: readonly HeadName[]): string[] => [
  ...new Set(heads.flatMap((head) => TIPS[head][mode] ?? [])),
]
