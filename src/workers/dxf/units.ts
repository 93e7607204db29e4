/** Millimetres in a unit by its number in a drawing's header. */
const MILLIMETRES: readonly number[] = [
  1, // without unit
  25.4, // inch
  304.8, // foot
  1_609_344, // mile
  1, // millimetre
  10, // centimetre
  1000, // metre
  1e6, // kilometre
  2.54e-5, // microinch
  0.0254, // mil
  914.4, // yard
  1e-7, // ångström
  1e-6, // nanometre
  0.001, // micrometre
  100, // decimetre
  1e4, // decametre
  1e5, // hectometre
  1e12, // gigametre
  1.496e14, // astronomical unit
  9.4607e18, // light year
  3.0857e19, // parsec
]

/** Names that a caller may give instead of the header's number. */
const NAMES: Record<string, number> = {
  英寸: 1,
  inch: 1,
  英尺: 2,
  foot: 2,
  毫米: 4,
  mm: 4,
  厘米: 5,
  cm: 5,
  米: 6,
  meter: 6,
  微米: 13,
  micron: 13,
  分米: 14,
  decimeter: 14,
  无单位: 0,
}

/** Drawings on these scales are no work pieces: their numbers are taken as millimetres. */
const WORKSHOP_UNITS = new Set(Object.values(NAMES))

export const unitSize = (code: unknown): number => MILLIMETRES[Number(code) || 0] ?? 1

export const workshopUnitSize = (code: unknown): number => (WORKSHOP_UNITS.has(Number(code)) ? unitSize(code) : 1)

export const namedUnitSize = (name: string): number => unitSize(NAMES[name])
