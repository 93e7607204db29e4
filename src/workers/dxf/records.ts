import type { Point } from '@/geometry/points'

/** One value of a drawing file and the code that tells what it is. */
export interface Group {
  code: number
  value: string
}

/** A kind, and what the file tells about it. A number that the file doesn't give is none, unless it may be missing. */
export class DxfRecord {
  /** The corners of a line, where the file gives them one by one. */
  readonly corners: DxfRecord[] = []

  constructor(
    readonly type: string,
    readonly groups: Group[] = [],
  ) {}

  text(code: number): string | undefined {
    return this.groups.find((group) => group.code === code)?.value
  }

  number(code: number, missing = NaN): number {
    const text = this.text(code)
    return text === undefined ? missing : parseFloat(text)
  }

  numbers(code: number): number[] {
    return this.groups.filter((group) => group.code === code).map(({ value }) => parseFloat(value))
  }

  point(code: number): Point {
    return { x: this.number(code), y: this.number(code + 10) }
  }

  points(code: number): Point[] {
    const ys = this.numbers(code + 10)
    return this.numbers(code).map((x, i) => ({ x, y: ys[i] }))
  }
}

/** The text holds a code and its value in turn, each on a line of its own; the code 0 begins something new. */
export function* readRecords(text: string): Generator<DxfRecord> {
  const lines = text.split(/\r\n|\r|\n/)
  let record: DxfRecord | undefined
  for (let i = 0; i + 1 < lines.length; i += 2) {
    const code = parseInt(lines[i], 10)
    // Where a line is missing, or one too many, the next one may be a code again.
    if (Number.isNaN(code)) {
      i--
      continue
    }
    const value = lines[i + 1].trim()
    if (code !== 0) record?.groups.push({ code, value })
    else {
      if (record) yield record
      record = new DxfRecord(value.toUpperCase())
    }
  }
  if (record) yield record
}
