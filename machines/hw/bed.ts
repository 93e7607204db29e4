import type { Point } from '@/geometry/points'
import { isInside, type Outline, roundedBox } from '../cameras/pieces'
import type { Piece } from '../motion/family'

/** Material that can be laid in. All millimetres count from the slats. */
interface Load {
  label: string
  pieces: readonly Outline[]
  /** Its usual height. */
  top: number
  /** Height of the surface under a place when its highest one lies at `top`; without it that is everywhere. */
  heightAt?(place: Point, top: number): number
  /** Whether its pieces are seen from above at different heights. */
  isUneven?: boolean
  /** Its highest line, along X. */
  ridge?: number
}

const SHEET_HEIGHT = 3

/** Over this line a cylinder lies, whatever turns it. */
export const AXIS_Y = 132
const CYLINDER = { left: 90, right: 400, radius: 30, taper: 6 }
const HILL = { x: 250, y: 125, width: 260, height: 170, rise: 12 }

/** Pointed at one end, so that it can be told how each lies. */
const TAG: Outline = [
  { x: -26, y: -15 },
  { x: 14, y: -15 },
  { x: 26, y: 0 },
  { x: 14, y: 15 },
  { x: -26, y: 15 },
]
/** Place (mm) and turn (degrees) of each of the eight tags. One lies where the machine measures. */
export const TAGS: [x: number, y: number, turn: number][] = [
  [165, 60, 0],
  [245, 75, 23],
  [330, 55, -37],
  [415, 80, 90],
  [190, 150, 141],
  [305, 150, -8],
  [385, 140, 198],
  [460, 165, 64],
]

function turnOutline(outline: Outline, [x, y, turn]: [x: number, y: number, turn: number]): Outline {
  const sin = Math.sin((turn * Math.PI) / 180)
  const cos = Math.cos((turn * Math.PI) / 180)
  return outline.map((point) => ({ x: x + point.x * cos - point.y * sin, y: y + point.x * sin + point.y * cos }))
}

const tags = TAGS.map((place) => turnOutline(TAG, place))

const radiusAt = (x: number) =>
  CYLINDER.radius - (CYLINDER.taper * (x - CYLINDER.left)) / (CYLINDER.right - CYLINDER.left)

const cylinder: Outline = [CYLINDER.left, CYLINDER.right].flatMap((x, end) =>
  [end ? 1 : -1, end ? -1 : 1].map((side) => ({ x, y: AXIS_Y - side * radiusAt(x) })),
)

/** Its edge, and within it lines of the same height. */
const hill: Outline[] = [1, 0.8, 0.6, 0.4, 0.2].map((size) =>
  Array.from({ length: 72 }, (_, step) => ({
    x: HILL.x + (size * HILL.width * Math.cos((step * Math.PI) / 36)) / 2,
    y: HILL.y + (size * HILL.height * Math.sin((step * Math.PI) / 36)) / 2,
  })),
)

export type LoadName = 'sheet' | 'tags' | 'hill' | 'cylinder'

export const LOADS: Record<LoadName, Load> = {
  sheet: { label: 'A sheet', pieces: [roundedBox(6, 6, 598, 293, 2)], top: SHEET_HEIGHT },
  tags: {
    label: 'Eight tags',
    pieces: tags,
    top: SHEET_HEIGHT,
    heightAt: (place, top) => (tags.some((tag) => isInside(tag, place)) ? top : 0),
  },
  hill: {
    label: 'A hill',
    pieces: hill,
    top: 18,
    isUneven: true,
    heightAt({ x, y }, top) {
      const out = Math.min(Math.hypot((2 * (x - HILL.x)) / HILL.width, (2 * (y - HILL.y)) / HILL.height), 1)
      return top - (HILL.rise * (1 - Math.cos(out * Math.PI))) / 2
    },
  },
  cylinder: {
    label: 'A cylinder',
    pieces: [cylinder],
    top: 20,
    ridge: AXIS_Y,
    heightAt({ x, y }, top) {
      const radius = radiusAt(x)
      const isBeside = x < CYLINDER.left || x > CYLINDER.right || Math.abs(y - AXIS_Y) > radius
      return isBeside ? 0 : top - CYLINDER.radius + Math.sqrt(radius ** 2 - (y - AXIS_Y) ** 2)
    },
  },
}

/** U for a millimetre that a roller turns a piece, and that a feeder brings a sheet; and for a turn in the chuck. */
const ROLLER = 0.59917 / 0.6
const FEEDER = 3.02
const CHUCK = 128 / 0.6

export type Attachment = 'none' | 'roller' | 'chuck' | 'feeder'

/** Attachments that move material along Y. */
export const ATTACHMENTS: Record<Attachment, { label: string; piece?: Piece }> = {
  none: { label: 'None' },
  // The roller turns the piece from below.
  roller: { label: 'Roller', piece: { along: 'Y', at: (u) => u / ROLLER } },
  chuck: { label: 'Chuck', piece: { along: 'Y', at: (u) => (-u * 2 * Math.PI * CYLINDER.radius) / CHUCK } },
  feeder: { label: 'Feeder', piece: { along: 'Y', at: (u) => -u / FEEDER } },
}
