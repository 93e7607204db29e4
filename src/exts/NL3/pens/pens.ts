import { OFFICIAL_COLORS, type PenColor } from './colors'

/** A pen that the user has described, as its file keeps it. */
export interface OwnPen {
  readonly brushName: string
  /** The number of one of the kinds below. */
  readonly brushType: number
  /** Millimetres. */
  readonly brushWidth: number
  readonly brushColor: PenColor
}

/** Pen that can be chosen for an element, which then keeps a copy of it. */
export interface PenOption {
  readonly value: string
  /** A text key for the maker's pen, the name and width of an own one. */
  readonly label: string
  /** The maker's own. */
  readonly office: boolean
  readonly brushWidth: number
  readonly brushColor: string
  readonly colorName: string
  readonly colorGroup: readonly PenColor[]
  /** Tells the picture of the fitted pen. */
  readonly pictureStr: string
  readonly brushType?: string
}

/** The kinds of pens by the numbers under which files keep them. */
export const PEN_KINDS: Readonly<Record<number, { label: string; picture: string } | undefined>> = {
  1: { label: 'device.nl2.mark_pen', picture: 'mark' },
  2: { label: 'device.nl2.ball_pen', picture: 'ball' },
  3: { label: 'device.nl2.water_pen', picture: 'water' },
  4: { label: 'device.nl2.other', picture: 'other' },
}

/** The maker's pen comes in several colours. */
export const OFFICIAL_PEN = { label: 'device.nl2.quorvel_brush', brushWidth: 0.4, name: 'Office brush 1' }

export const OFFICIAL_PENS: readonly PenOption[] = OFFICIAL_COLORS.map((entry) => {
  const word = entry.name.split('.').at(-1)!
  const value = `${OFFICIAL_PEN.name} ${word}`
  const { label, brushWidth } = OFFICIAL_PEN
  return {
    value,
    label,
    office: true,
    brushId: 1,
    brushWidth,
    machine: 'NL3',
    pictureStr: word,
    brushColor: entry.color,
    colorName: entry.name,
    colorGroup: [{ ...entry, label: entry.name, value }],
  }
})

export function optionOf(id: string, { brushName, brushType, brushWidth, brushColor }: OwnPen): PenOption {
  const { label = '', picture = '' } = PEN_KINDS[brushType] ?? {}
  return {
    value: id,
    label: `${brushName} ${brushWidth} mm`,
    office: false,
    brushWidth,
    brushType: label,
    pictureStr: picture,
    brushColor: brushColor.color,
    colorName: brushColor.name,
    colorGroup: [brushColor],
  }
}

/** Values that an element keeps of its pen. */
export const penValues = (pen: PenOption) => ({ officeBrush: pen.office, brushData: pen, brush: pen.value })

/** The pen of an element for which nobody has chosen one, or whose own is gone. */
export const BLACK_PEN = OFFICIAL_PENS[0]
