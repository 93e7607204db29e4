/** [left, top, right, bottom] */
export type Box = number[]

const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/** The least distance to a neighbour along one axis; neighbours stand level with each other. */
function pitchOf(boxes: readonly Box[], along: 0 | 1, size: number): number {
  const across = 1 - along
  const gaps = boxes.flatMap((box) =>
    boxes
      .filter((other) => Math.abs(other[across] - box[across]) < size / 2 && other[along] - box[along] > size / 2)
      .map((other) => other[along] - box[along]),
  )
  return gaps.length ? Math.min(...gaps) : size * 1.5
}

/**
 * All boxes of a grid, of which the faint ones may not have been found. It is built from its bottom right corner, which
 * is burnt the strongest; every step starts at the box before, so that a photo may be a little tilted.
 */
export function detectMatrixGrid({ row, col }: { row: number; col: number }, boxes: readonly Box[]): Box[] {
  const width = mean(boxes.map(([left, , right]) => right - left))
  const height = mean(boxes.map(([, top, , bottom]) => bottom - top))
  const pitch = { x: pitchOf(boxes, 0, width), y: pitchOf(boxes, 1, height) }
  const next = (box: Box, dx: number, dy: number): Box => {
    const [left, top, right, bottom] = [box[0] - dx, box[1] - dy, box[2] - dx, box[3] - dy]
    const found = boxes.find(([x, y]) => Math.abs(x - left) < width / 2 && Math.abs(y - top) < height / 2)
    return found ?? [left, top, right, bottom]
  }
  const corner = boxes.reduce((best, box) => (box[2] + box[3] > best[2] + best[3] ? box : best))
  const lastColumn = [corner]
  while (lastColumn.length < row) lastColumn.push(next(lastColumn.at(-1)!, 0, pitch.y))
  return lastColumn.flatMap((last) => {
    const line = [last]
    while (line.length < col) line.push(next(line.at(-1)!, pitch.x, 0))
    return line
  })
}
