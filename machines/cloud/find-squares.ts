import sharp from 'sharp'

type Box = [left: number, top: number, right: number, bottom: number]

/** Larger photos are looked at in this width. */
const WIDTH = 900
/** A faint line differs by this much from the light material. */
const CONTRAST = 5
/** Shares of the photo's width. */
const LEAST = 0.03
const MOST = 0.6

/** The squares of a test card on its photo, in pixels: what is burnt in one piece, and of the most frequent size. */
export async function findSquares(photo: string): Promise<Box[]> {
  const { width: whole = WIDTH } = await sharp(photo).metadata()
  const picture = sharp(photo).flatten({ background: 'white' }).greyscale().resize({ width: WIDTH, kernel: 'cubic' })
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  const squares = findPieces(data, info.width, info.height).filter(([left, top, right, bottom]) => {
    const width = right - left
    const height = bottom - top
    return Math.abs(width - height) <= 0.12 * width + 1 && width > LEAST * WIDTH && width < MOST * WIDTH
  })
  const isAlike = (a: Box) => (b: Box) => Math.abs(a[2] - a[0] - (b[2] - b[0])) <= 0.12 * (a[2] - a[0])
  const groups = squares.map((square) => squares.filter(isAlike(square)))
  const largest = groups.reduce<Box[]>((best, group) => (group.length > best.length ? group : best), [])
  return largest.map((box) => box.map((length) => Math.round((length * whole) / WIDTH)) as Box)
}

/** The boxes of all dark pieces. */
function findPieces(pixels: Uint8Array, width: number, height: number): Box[] {
  const brightest = pixels.reduce((best, value) => Math.max(best, value), 0)
  const isDark = (index: number) => pixels[index] < brightest - CONTRAST
  const seen = new Uint8Array(pixels.length)
  const boxes: Box[] = []
  for (let start = 0; start < pixels.length; start++) {
    if (seen[start] || !isDark(start)) continue
    const box: Box = [width, height, 0, 0]
    const open = [start]
    seen[start] = 1
    while (open.length) {
      const index = open.pop()!
      const x = index % width
      const y = Math.floor(index / width)
      box[0] = Math.min(box[0], x)
      box[1] = Math.min(box[1], y)
      box[2] = Math.max(box[2], x + 1)
      box[3] = Math.max(box[3], y + 1)
      for (let row = Math.max(y - 1, 0); row <= Math.min(y + 1, height - 1); row++)
        for (let column = Math.max(x - 1, 0); column <= Math.min(x + 1, width - 1); column++) {
          const next = row * width + column
          if (seen[next] || !isDark(next)) continue
          seen[next] = 1
          open.push(next)
        }
    }
    boxes.push(box)
  }
  return boxes
}
