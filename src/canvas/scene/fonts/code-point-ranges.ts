/** The characters of a font: tens of thousands, in few unbroken rows. */
export class CodePointRanges {
  /** First and last of each row, in rising order. */
  private readonly rows: number[] = []

  constructor(codePoints: readonly number[]) {
    for (const codePoint of [...codePoints].sort((a, b) => a - b)) {
      const last = this.rows.length - 1
      if (codePoint <= this.rows[last] + 1) this.rows[last] = codePoint
      else this.rows.push(codePoint, codePoint)
    }
  }

  has(codePoint: number): boolean {
    const next = this.rows.findIndex((bound) => bound >= codePoint)
    return next >= 0 && (next % 2 === 1 || this.rows[next] === codePoint)
  }
}
