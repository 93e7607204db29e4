import {
  measureTextJSON,
  type CharMetrics,
  type LineMetrics,
  type MeasuredText,
  type MeasureOptions,
  type TextMetrics,
} from './metrics'

interface LineHandle {
  lineIndex: number
  line: LineMetrics
}

interface CharHandle extends LineHandle {
  /** The character's index in the line. */
  colIndex: number
  charIndex: number
  char: CharMetrics
}

/** The measures of a text as it is now, for carets and selections. */
export class TextMetricsHandle {
  readonly metrics: TextMetrics

  constructor(target: MeasuredText, { trimWhitespace = false }: MeasureOptions = {}) {
    this.metrics = measureTextJSON(target, { trimWhitespace })
  }

  /** A filter that answers nothing keeps the line. */
  *iterateLineHandles(filter?: (line: LineMetrics, index: number) => boolean | void): Generator<LineHandle> {
    for (const [lineIndex, line] of this.metrics.lineMetrics.entries()) {
      if (filter?.(line, lineIndex) !== false) yield { lineIndex, line }
    }
  }

  *iterateCharHandles({
    lineFilter,
    charFilter,
  }: {
    lineFilter?: (line: LineMetrics, index: number) => boolean | void
    charFilter?: (char: CharMetrics, charIndex: number) => boolean | void
  } = {}): Generator<CharHandle> {
    for (const { lineIndex, line } of this.iterateLineHandles(lineFilter)) {
      let colIndex = 0
      for (const [charIndex, char] of line.charMetrics) {
        if (charFilter?.(char, charIndex) !== false) yield { lineIndex, line, colIndex, charIndex, char }
        colIndex++
      }
    }
  }

  getChar(charIndex: number): CharMetrics | null {
    for (const { charMetrics } of this.metrics.lineMetrics) {
      const char = charMetrics.get(charIndex)
      if (char) return char
    }
    return null
  }
}
