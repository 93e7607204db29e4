export interface DxfOptions {
  /** "new" keeps splines as curves and the drawing's own unit. */
  parser?: 'old' | 'new'
  /** Millimetres across which contours are closed. */
  precision?: number
}

/** A drawing's text, alone or with options. */
export type DxfInput = string | { text: string; options?: DxfOptions }

export interface ConvertedDxf {
  svgStr: string
  /** Millimetres in a unit of the SVG. */
  unitScale: number
}

export interface PreprocessedDxf {
  svg: string
  /** The same with nearly closed contours closed. */
  res: string
  unitScale: number
}

export function readInput(input: DxfInput): { text: string } & Required<DxfOptions> {
  const { text, options = {} } = typeof input === 'string' ? { text: input } : input
  return { text, parser: options.parser ?? 'old', precision: options.precision ?? 0 }
}
