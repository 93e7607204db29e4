import sharp from 'sharp'
import { BED_LENS, type CameraLens, type GridFile } from '@/common/camera-lens'
import type { Point } from '@/geometry/points'
import { CELL_MICROMETRES, type CellBox } from '../motion/burn-picture'

const NODE_STEP = 10
/** The grid is measured on a plate of this height (mm). */
const PLATE_HEIGHT = 3
/** A raised surface comes nearer by a little more than its height. */
const RISE = 1.175
/** Distortion by the lens in the corners of the view, as a share, and rotation of the camera (rad). */
const BEND = 0.08
const TURN = 0.01
/** The way back through the lens is found for every so many pixels; in between it is nearly straight. */
const MESH = 16
const PAPER = 225
const BENCH = 60
/** Cells by which the bed is larger than what the head reaches: the edge of a photo shows nothing of the bench. */
const RIM = 10
/** The infrared light falls askew beside the lens, so its spot wanders with the height; radius in pixels. */
const SLANT = 0.8
const SPOT_RADIUS = 6
const NIGHT = 12

interface BedCameraOptions {
  /** Pixels of a photo. */
  photo: { width: number; height: number }
  /** The part of the bed that the grid covers (mm). */
  view: { x: number; y: number; width: number; height: number }
  /** The point of the view under the lens; else its middle. */
  under?: Point
  lens?: CameraLens
}

/** Height of the surface under a place of the view: everywhere the same, or as it lies (mm). */
type Surface = number | ((place: Point) => number)

/** Place where the infrared light meets something. */
interface Spot {
  height: number
  /** Brightest place of a light that falls as a line along Y: on what lies highest. Else that is the middle. */
  y?: number
}

/** The cell at the edge stands for those that lie on the rim. */
const onRim = (cell: number, count: number) => {
  if (cell < 0) return cell < -RIM ? cell : 0
  return cell >= count && cell < count + RIM ? count - 1 : cell
}

/** A camera that looks at the bed through a bent lens; its grid file undoes that. */
export class BedCamera {
  private readonly middle: Point
  private readonly scale: number

  constructor(private readonly options: BedCameraOptions) {
    const { photo, view, under } = options
    this.middle = under ?? { x: view.width / 2, y: view.height / 2 }
    this.scale = 0.94 * Math.min(photo.width / view.width, photo.height / view.height)
  }

  /** Pixel at which a point of the view (mm) is seen when it lies so high. */
  seen(x: number, y: number, height = PLATE_HEIGHT): Point {
    const { photo, lens = BED_LENS } = this.options
    const dx = x - this.middle.x
    const dy = y - this.middle.y
    const bend = 1 - (BEND * (dx * dx + dy * dy)) / (this.middle.x ** 2 + this.middle.y ** 2)
    const share = (distance: number) => lens.constant / (lens.constant + Math.hypot(dx, dy, distance))
    const lift = lens.pixels * (share(lens.height) - share(lens.height + RISE * (height - PLATE_HEIGHT)))
    return {
      x: photo.width / 2 + this.scale * bend * (dx + TURN * dy) + lift * dx,
      y: photo.height / 2 + this.scale * bend * (dy - TURN * dx) + lift * dy,
    }
  }

  gridFile(): string {
    const { photo, view } = this.options
    const nodes = (length: number) => Array.from({ length: Math.ceil(length / NODE_STEP) + 1 }, (_, i) => i * NODE_STEP)
    const grid: GridFile = {
      image_src_w: photo.width,
      image_src_h: photo.height,
      cx: this.middle.x / NODE_STEP,
      cy: this.middle.y / NODE_STEP,
      points: nodes(view.height).map((y) => nodes(view.width).map((x) => this.seen(x, y))),
    }
    return JSON.stringify(grid)
  }

  /** A JPEG of what was marked on material of this height; `light` is the share of the full brightness. */
  photo(
    marks: { read(box: CellBox): Uint8Array },
    surface: Surface = PLATE_HEIGHT,
    light = 1,
    spot?: Spot,
  ): Promise<Buffer> {
    const { photo, view } = this.options
    const cells = (length: number) => Math.round((length * 1000) / CELL_MICROMETRES)
    const [left, top, width, rows] = [view.x, view.y, view.width, view.height].map(cells)
    const burnt = marks.read({ left, top, right: left + width, bottom: top + rows })
    const pixels = new Uint8Array(photo.width * photo.height)
    this.eachPixel(surface, (index, x, y) => {
      const column = onRim(Math.floor((x * 1000) / CELL_MICROMETRES), width)
      const row = onRim(Math.floor((y * 1000) / CELL_MICROMETRES), rows)
      const isOnBed = column >= 0 && column < width && row >= 0 && row < rows
      if (!isOnBed) {
        pixels[index] = BENCH * light
        return
      }
      // A pixel shows more than one cell: of fine lines nothing may fall between two.
      const cell = row * width + column
      const beside = column + 1 < width ? 1 : 0
      const below = row + 1 < rows ? width : 0
      const shade = Math.max(burnt[cell], burnt[cell + beside], burnt[cell + below], burnt[cell + beside + below])
      pixels[index] = PAPER * light * (1 - shade / 255)
    })
    if (spot) this.drawSpot(pixels, spot)
    return this.encode(pixels)
  }

  /** Place in the view (mm) where the infrared light meets material of this height. */
  spotAt(height: number): Point {
    return { x: this.middle.x + SLANT * height, y: this.middle.y }
  }

  /** Where the spot is seen at each height, as [height, x, y]. */
  spots(from: number, to: number): [number, number, number][] {
    return Array.from({ length: Math.floor((to - from) / 5) + 1 }, (_, i) => {
      const height = from + 5 * i
      const { x, y } = this.seenSpot({ height })
      return [height, x, y]
    })
  }

  /** A JPEG without light but the infrared one; nothing is seen of it without a height. */
  spotPhoto(height?: number): Promise<Buffer> {
    const { photo } = this.options
    const pixels = new Uint8Array(photo.width * photo.height).fill(NIGHT)
    if (height !== undefined) this.drawSpot(pixels, { height })
    return this.encode(pixels)
  }

  private seenSpot({ height, y }: Spot): Point {
    const { x, y: middle } = this.spotAt(height)
    return this.seen(x, y ?? middle, height)
  }

  private drawSpot(pixels: Uint8Array, lit: Spot) {
    const spot = this.seenSpot(lit)
    for (let y = Math.ceil(spot.y - SPOT_RADIUS); y <= spot.y + SPOT_RADIUS; y++)
      for (let x = Math.ceil(spot.x - SPOT_RADIUS); x <= spot.x + SPOT_RADIUS; x++)
        if (Math.hypot(x - spot.x, y - spot.y) <= SPOT_RADIUS) pixels[y * this.options.photo.width + x] = 255
  }

  private encode(grey: Uint8Array): Promise<Buffer> {
    const raw = { ...this.options.photo, channels: 1 } as const
    return sharp(grey, { raw }).toColourspace('srgb').jpeg({ quality: 90 }).toBuffer()
  }

  /** Tells for each pixel of a photo which point of the view it shows. */
  private eachPixel(surface: Surface, show: (index: number, x: number, y: number) => void): void {
    const { photo } = this.options
    const columns = Math.ceil(photo.width / MESH) + 1
    const mesh = Array.from({ length: columns * (Math.ceil(photo.height / MESH) + 1) }, (_, i) =>
      // A pixel shows what its middle sees.
      this.pointAt((i % columns) * MESH + 0.5, Math.floor(i / columns) * MESH + 0.5, surface),
    )
    for (let row = 0, index = 0; row < photo.height; row++) {
      const down = (row % MESH) / MESH
      for (let column = 0, node = Math.floor(row / MESH) * columns; column < photo.width; node++) {
        const a = mesh[node]
        const b = mesh[node + 1]
        const c = mesh[node + columns]
        const d = mesh[node + columns + 1]
        let x = a.x + (c.x - a.x) * down
        let y = a.y + (c.y - a.y) * down
        const stepX = (b.x + (d.x - b.x) * down - x) / MESH
        const stepY = (b.y + (d.y - b.y) * down - y) / MESH
        for (const end = Math.min(column + MESH, photo.width); column < end; column++, x += stepX, y += stepY)
          show(index++, x, y)
      }
    }
  }

  /** The point of the view that is seen at a pixel: guessed, looked at, and moved by what is missing. */
  private pointAt(x: number, y: number, surface: Surface): Point {
    const { photo } = this.options
    const point = {
      x: this.middle.x + (x - photo.width / 2) / this.scale,
      y: this.middle.y + (y - photo.height / 2) / this.scale,
    }
    for (let i = 0; i < 12; i++) {
      const seen = this.seen(point.x, point.y, typeof surface === 'number' ? surface : surface(point))
      point.x += (x - seen.x) / this.scale
      point.y += (y - seen.y) / this.scale
    }
    return point
  }
}
