import { HEAD_CODE, HEAD_OFFSETS } from '@/common/nl3-carriage'
import type { Point } from '@/geometry/points'
import type { Tool } from '../motion/tool'
import { disc, dragKnife, pen, turnedKnife } from '../motion/tools'

/** Something that fits into one of the two holders. */
export interface Head {
  label: string
  /** The code by which the machine tells that it is fitted. */
  code: number
  /** The way from the place that the axes tell to the one where it works (mm). */
  beside: Point
  /** The watts of a laser. */
  watts?: number
  /** The names by which the machine is asked for its serial number, and keeps the number that was calibrated. */
  serial?: { asked: string; kept: string }
  /** Name of the number that tells how often it was fitted. */
  counter?: string
  /** What it leaves when it is lowered to `contact`; a laser burns, and a print head is ruled by its program. */
  createTool?(contact: number, colour: string): Tool
}

const away = ({ x, y }: Point): Point => ({ x: -x, y: -y })
const laser = (watts: 5 | 10 | 20): Head => ({
  label: `Laser ${watts} W`,
  code: HEAD_CODE.LASER[watts][0],
  watts,
  serial: { asked: 'LASER', kept: `LASER_${watts}W` },
  counter: `hotPlugNumLaser${watts}W`,
  beside: away(HEAD_OFFSETS.laser_to_redCross),
})
const rotating = (label: string, code: number, createTool: Head['createTool']): Head => ({
  label,
  code,
  createTool,
  counter: 'hotPlugNumDrivingKnife',
  serial: { asked: 'ACTIVE', kept: 'ACTIVE' },
  beside: away(HEAD_OFFSETS.active_cut_to_redCross),
})
const passive = (label: string, code: number, more: Partial<Head> = {}): Head => ({
  label,
  code,
  ...more,
  beside: away(HEAD_OFFSETS.passive_to_redCross),
})

/** A wheel that is pressed deeper cuts a longer slot at once (mm). */
const reachAt = (depth: number) => (depth < 5 ? 0 : depth < 6.5 ? 0.8 : depth < 8.5 ? 1 : 1.1)

const CUT = { medium: 'cut #28313b', depth: 'Z' } as const

export const ACTIVE_HEADS = {
  laser20: laser(20),
  laser10: laser(10),
  laser5: laser(5),
  printer: {
    label: 'Ink-jet head',
    code: HEAD_CODE.PRINTER,
    beside: away(HEAD_OFFSETS.printer_to_redCross),
    serial: { asked: 'PRINTER', kept: 'PRINTER' },
    counter: 'hotPlugNumInkjetPrinter',
  },
  knife: rotating('Turned knife', HEAD_CODE.CUT, (contact) => turnedKnife({ ...CUT, contact, trail: 3.1 })),
  press: rotating('Press', HEAD_CODE.PRESS, (contact) => pen({ medium: 'foil #b8892b', depth: 'Z', contact })),
  disc: rotating('Disc knife', HEAD_CODE.DISC, (contact) => disc({ ...CUT, contact, reachAt })),
  none: { label: 'Nothing', code: HEAD_CODE.NO_ACTIVE, beside: { x: 0, y: 0 } },
} satisfies Record<string, Head>
export type ActiveHead = keyof typeof ACTIVE_HEADS

export const PASSIVE_HEADS = {
  none: passive('Nothing', HEAD_CODE.NO_PASSIVE),
  knife: passive('Drag knife', HEAD_CODE.KNIFE, {
    createTool: (contact) => dragKnife({ ...CUT, contact, trail: 0.5 }),
    counter: 'hotPlugNumDrivedKnife',
  }),
  pen: passive('Pen', HEAD_CODE.PEN, {
    createTool: (contact, colour) => pen({ medium: `pen ${colour}`, depth: 'Z', contact }),
    counter: 'hotPlugNumDrivedBrush',
  }),
} satisfies Record<string, Head>
export type PassiveHead = keyof typeof PASSIVE_HEADS

/** The colours of the pens that are sold with the machine. */
export const PEN_COLOURS = {
  '#000000': 'Black',
  '#bd3c4b': 'Red',
  '#ff6d0f': 'Orange',
  '#ffd200': 'Yellow',
  '#6dcb99': 'Green',
  '#00bcb5': 'Cyan',
  '#485dc5': 'Blue',
  '#9f60b5': 'Purple',
}
