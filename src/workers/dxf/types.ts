interface DxfOptions {
  /** "new" keeps splines as curves and knows every unit. */
  parser?: 'old' | 'new'
  /** Millimetres across which contours are closed. */
  precision?: number
}

/** A drawing's text, alone or with options. */
export type DxfInput = string | { text: string; options?: DxfOptions }

export interface ConvertedDxf {
  /** The document, which counts in millimetres. */
  svg: string
  /** Kinds of things in the drawing besides lines. */
  leftOut: string[]
}

export function readInput(input: DxfInput): { text: string } & Required<DxfOptions> {
  const { text, options = {} } = typeof input === 'string' ? { text: input } : input
  return { text, parser: options.parser ?? 'old', precision: options.precision ?? 0 }
}
