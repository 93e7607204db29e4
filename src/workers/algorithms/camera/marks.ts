import { findBlobs, type Blob } from '../match-shapes'

// A circle code is a dot with a ring around it, between twice and three times the dot's radius. The ring's sectors are
// dark for a 1: first the number, then its check bits.
const SECTORS = 36
const NUMBER_BITS = 20
const SAMPLES = 20

/** The ring of a number, one entry for each sector. */
export function circleCodeSectors(code: number): boolean[] {
  const bits = (value: number, count: number) =>
    Array.from({ length: count }, (_, i) => ((value >> (count - 1 - i)) & 1) === 1)
  return [...bits(code, NUMBER_BITS), ...bits(checksumOf(code), SECTORS - NUMBER_BITS)]
}

function checksumOf(code: number): number {
  let rest = 0xffff
  for (let bit = NUMBER_BITS - 1; bit >= 0; bit--) {
    const isSet = ((rest >> 15) ^ (code >> bit)) & 1
    rest = ((rest << 1) & 0xffff) ^ (isSet ? 0x1021 : 0)
  }
  return rest
}

/** The number of the first circle code in a picture; empty when there is none. */
export function readCircleCode(rgb: Uint8Array, width: number, height: number): string {
  const grey = (x: number, y: number) => {
    const p =
      3 * (Math.min(Math.max(Math.floor(y), 0), height - 1) * width + Math.min(Math.max(Math.floor(x), 0), width - 1))
    return rgb[p] + rgb[p + 1] + rgb[p + 2]
  }
  for (const { cx, cy, area } of findBlobs(rgb, width, height).filter(isRound)) {
    const radius = Math.sqrt(area / Math.PI)
    const at = (angle: number, distance: number) =>
      grey(cx + Math.cos(angle) * distance * radius, cy + Math.sin(angle) * distance * radius)
    const middle = (grey(cx, cy) + at(0, 1.5)) / 2
    const ring = Array.from(
      { length: SECTORS * SAMPLES },
      (_, i) => at((i / SECTORS / SAMPLES) * 2 * Math.PI, 2.5) < middle,
    )
    const code = decodeRing(ring)
    if (code !== undefined) return String(code)
  }
  return ''
}

function decodeRing(ring: boolean[]): number | undefined {
  // Sectors begin where the fewest samples disagree with their neighbours.
  let best = { doubts: Infinity, sectors: [] as boolean[] }
  for (let phase = 0; phase < SAMPLES; phase++) {
    let doubts = 0
    const sectors = Array.from({ length: SECTORS }, (_, sector) => {
      let dark = 0
      for (let i = 0; i < SAMPLES; i++) if (ring[(phase + sector * SAMPLES + i) % ring.length]) dark++
      doubts += Math.min(dark, SAMPLES - dark)
      return dark > SAMPLES / 2
    })
    if (doubts < best.doubts) best = { doubts, sectors }
  }
  for (let start = 0; start < SECTORS; start++) {
    const turned = [...best.sectors.slice(start), ...best.sectors.slice(0, start)]
    const value = (bits: boolean[]) => bits.reduce((sum, bit) => sum * 2 + Number(bit), 0)
    const code = value(turned.slice(0, NUMBER_BITS))
    if (value(turned.slice(NUMBER_BITS)) === checksumOf(code)) return code
  }
  return undefined
}

/** Whether the outline is as far from the centre in each of 24 directions. */
function isRound({ profile, area }: Blob): boolean {
  const radius = Math.sqrt(area / Math.PI)
  const width = profile.length / 24
  return Array.from({ length: 24 }, (_, i) => Math.max(...profile.subarray(i * width, (i + 1) * width))).every(
    (distance) => Math.abs(distance - radius) < Math.max(0.15 * radius, 1.5),
  )
}

/** Place and direction (degrees) of a print: all zero when it is not found. */
interface PrintAnchor {
  angle: number
  cx: number
  cy: number
}

/** A print is marked by a dot and one of half its size, four radii away in the print's direction. */
export function findPrintAnchor(rgba: Uint8Array | Uint8ClampedArray, width: number, height: number): PrintAnchor {
  const dots = findBlobs(rgba, width, height).filter(isRound)
  for (const { cx, cy, area } of dots)
    for (const small of dots) {
      const distance = Math.hypot(small.cx - cx, small.cy - cy) / Math.sqrt(area / Math.PI)
      if (Math.abs(area / small.area / 4 - 1) > 0.3 || Math.abs(distance / 4 - 1) > 0.1) continue
      return { angle: (Math.atan2(small.cy - cy, small.cx - cx) * 180) / Math.PI, cx, cy }
    }
  return { angle: 0, cx: 0, cy: 0 }
}
