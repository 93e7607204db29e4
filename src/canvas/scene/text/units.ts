const MM_PER_INCH = 25.4
const POINTS_PER_INCH = 72

/** The size in points at which every text is laid out; its display's scale makes it larger or smaller. */
export const BASE_FONT_SIZE = 72

/** Letter spacing and leading are given in tenths of the font size. */
export const SPACING_UNIT = 0.1

export const ptToMM = (points: number): number => (points / POINTS_PER_INCH) * MM_PER_INCH

export const mmToPT = (mm: number): number => (mm / MM_PER_INCH) * POINTS_PER_INCH

/** The font size of all outlines and metrics, in millimetres. */
export const BASE_EM = ptToMM(BASE_FONT_SIZE)

/** A spacing in millimetres, for a font size in points. */
export const calSpaceByFontSize = (fontSize: number, factor: number): number => ptToMM(fontSize) * factor
