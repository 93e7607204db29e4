import { closeSync, mkdirSync, openSync, readSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { inkRowLength, INKS, packDotFile } from '@/common/dot-file'
import { FULL_DOT, RowDither } from '@/workers/algorithms/dither'
import { GREY_SHARES } from '@/workers/algorithms/grey'
import { sharp } from '../../files/sharp'
import { readManifest, type InkElement } from '../manifest'
import { planInk, type InkPlan, type Stripe } from './ink-plan'

interface PrintDataRequest {
  /** Absolute folder of the manifest and the pictures. */
  inputDir: string
  manifestName: string
  /** Absolute folder for "0.mbd" and those that follow. */
  outputDir: string
}

/** Makes the dots that the program of the same job prints. */
export async function writePrintData({ inputDir, manifestName, outputDir }: PrintDataRequest): Promise<void> {
  const { elements } = readManifest(inputDir, manifestName, 'ink')
  mkdirSync(outputDir, { recursive: true })
  for (const plan of planInk(elements)) await separateInks(plan, join(inputDir, plan.element.filename), outputDir)
}

/** Bytes before the pixels of a file that holds nothing else. */
const PIXELS_AT = 64

async function separateInks(plan: InkPlan, picture: string, outputDir: string): Promise<void> {
  const { element, columns, rows, stripes } = plan
  const { backgroud_R: r = 255, backgroud_G: g = 255, backgroud_B: b = 255 } = element
  // With a colour for every dot a page has no room in memory.
  const page = join(outputDir, 'page.v')
  await sharp(picture, { limitInputPixels: false, sequentialRead: true })
    .flatten({ background: { r, g, b } })
    .resize(columns, rows, { fit: 'fill', kernel: 'linear' })
    .toColourspace('srgb')
    .toFile(page)
  const file = openSync(page, 'r')
  try {
    const inks = new InkSplitter(element, columns)
    // Errors go on from the top to the bottom, whatever is printed first.
    for (const stripe of stripes.toReversed()) {
      const pixels = Buffer.allocUnsafe((stripe.endRow - stripe.firstRow) * columns * 3)
      readSync(file, pixels, 0, pixels.length, PIXELS_AT + stripe.firstRow * columns * 3)
      writeStripe(plan, stripe, inks, pixels, outputDir)
    }
  } finally {
    closeSync(file)
    rmSync(page)
  }
}

function writeStripe(
  { columns, pitchX, pitchY }: InkPlan,
  { firstRow, endRow, top, files }: Stripe,
  inks: InkSplitter,
  pixels: Uint8Array,
  outputDir: string,
): void {
  const rows = endRow - firstRow
  const step = files.length
  const parts = files.map((file, first) => {
    const count = Math.ceil((columns - first) / step)
    const length = inkRowLength(count)
    return { file, first, count, length, bits: new Uint8Array(rows * INKS.length * length) }
  })
  for (let row = 0; row < rows; row++)
    inks.split(pixels, row * columns * 3).forEach((dots, ink) => {
      for (const { first, length, bits } of parts) packBits(dots, first, step, bits, (row * INKS.length + ink) * length)
    })
  for (const { file, first, count, bits } of parts) {
    const left = (first + 0.5) * pitchX
    const dots = { columns: count, rows, pitchX: pitchX * step, pitchY, left, top, bits }
    writeFileSync(join(outputDir, `${file}.mbd`), packDotFile(dots))
  }
}

/** Puts every so many dots into bits, the first one highest. */
function packBits(dots: Uint8Array, first: number, step: number, bits: Uint8Array, at: number): void {
  let byte = 0
  let count = 0
  for (let i = first; i < dots.length; i += step) {
    byte = (byte << 1) | dots[i]
    if (++count < 8) continue
    bits[at++] = byte
    byte = 0
    count = 0
  }
  if (count) bits[at] = byte << (8 - count)
}

/** Turns colours into dots of the four inks, row by row. */
class InkSplitter {
  private readonly amounts: Uint16Array[]
  private readonly dots: Uint8Array[]
  private readonly dithers: RowDither[]
  private readonly share: number
  private readonly brightness: number
  private readonly saturation: number

  constructor(
    { colorDensity = 100, brightness = 100, saturation = 100 }: InkElement,
    private readonly columns: number,
  ) {
    this.amounts = INKS.map(() => new Uint16Array(columns))
    this.dots = INKS.map(() => new Uint8Array(columns))
    this.dithers = INKS.map(() => new RowDither(columns))
    this.share = ((Math.min(Math.max(colorDensity, 0), 100) / 100) * FULL_DOT) / 255
    this.brightness = brightness / 100
    this.saturation = saturation / 100
  }

  split(rgb: Uint8Array, start: number): Uint8Array[] {
    const { columns, brightness, saturation, share } = this
    const [cyan, magenta, yellow, black] = this.amounts
    const [redShare, greenShare, blueShare] = GREY_SHARES
    for (let i = 0, p = start; i < columns; i++, p += 3) {
      const grey = (redShare * rgb[p] + greenShare * rgb[p + 1] + blueShare * rgb[p + 2]) * brightness
      const c = inkOf(grey + (rgb[p] * brightness - grey) * saturation)
      const m = inkOf(grey + (rgb[p + 1] * brightness - grey) * saturation)
      const y = inkOf(grey + (rgb[p + 2] * brightness - grey) * saturation)
      const k = Math.min(c, m, y)
      // Where black lies nothing else shows: the colours must do their part on what it leaves free.
      const part = k < 255 ? (255 * share) / (255 - k) : 0
      cyan[i] = (c - k) * part
      magenta[i] = (m - k) * part
      yellow[i] = (y - k) * part
      black[i] = k * share
    }
    this.dithers.forEach((dither, ink) => dither.next(this.amounts[ink], this.dots[ink]))
    return this.dots
  }
}

/** Ink for a level of light: as much as the paper's light must lose. */
const inkOf = (light: number) => (light >= 255 ? 0 : light <= 0 ? 255 : 255 - light)
