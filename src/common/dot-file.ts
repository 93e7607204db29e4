/** The inks of a print head, in the order in which its dots are stored. */
export const INKS = ['cyan', 'magenta', 'yellow', 'black'] as const

/** The dots that a print head leaves on one way across the material: what "0.mbd" and its kin hold. */
export interface DotFile {
  columns: number
  rows: number
  /** Millimetres from one column, and one row, to the next. */
  pitchX: number
  pitchY: number
  /** Middle of the first dot, from the left and the top of the stripe (mm). */
  left: number
  top: number
  /** Row by row a line of each ink: a bit for each column, the highest first, filled up to whole bytes. */
  bits: Uint8Array
}

const MARK = 'MBD1'
const HEAD = 28

/** Bytes of one row in one ink. */
export const inkRowLength = (columns: number): number => Math.ceil(columns / 8)

export function packDotFile({ columns, rows, pitchX, pitchY, left, top, bits }: DotFile): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(HEAD + bits.length)
  bytes.set(Array.from(MARK, (letter) => letter.charCodeAt(0)))
  const view = new DataView(bytes.buffer)
  view.setUint32(4, columns, true)
  view.setUint32(8, rows, true)
  for (const [i, value] of [pitchX, pitchY, left, top].entries()) view.setFloat32(12 + 4 * i, value, true)
  bytes.set(bits, HEAD)
  return bytes
}

/** Refuses what is no such file, or not a whole one. */
export function readDotFile(bytes: Uint8Array): DotFile {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (bytes.length < HEAD || String.fromCharCode(...bytes.subarray(0, MARK.length)) !== MARK)
    throw new Error('not a file of dots')
  const columns = view.getUint32(4, true)
  const rows = view.getUint32(8, true)
  const [pitchX, pitchY, left, top] = [12, 16, 20, 24].map((at) => view.getFloat32(at, true))
  const bits = bytes.subarray(HEAD)
  if (bits.length !== rows * INKS.length * inkRowLength(columns)) throw new Error('a file of dots is not whole')
  return { columns, rows, pitchX, pitchY, left, top, bits }
}
