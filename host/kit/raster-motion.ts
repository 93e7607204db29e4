import { DITHER_MODES } from '@/workers/algorithms/dither'
import type { Axes } from './axes'
import { lastTravelValue } from './head-text'
import type { LaserElement } from './manifest'
import type { MotionSink } from './motion-sink'
import { nearestRegions, splitRegions } from './regions'
import { loadGrey, picturePath, pixelPitch, scanFrame, type GreyPicture, type ScanFrame } from './scan-frame'

/** Parts of a picture that lie nearer together are scanned as one (mm). */
const LEAST_GAP = 2
/** Speed of the head between lines where no text says it (mm/min). */
const TRAVEL_SPEED = 3000

interface Source {
  element: LaserElement
  picture: GreyPicture
  powers: Uint16Array
}

/** One picture's share of a scan line, from its first burnt pixel to the one after its last. */
interface Stretch {
  source: Source
  frame: ScanFrame
  line: number
  first: number
  end: number
  /** Places along and across the scan, to put shares of several pictures in order. */
  along: number
  alongEnd: number
  across: number
}

/** Burns one picture, or several whose lines are scanned together, line by line. */
export class RasterMotion {
  private constructor(
    private readonly sources: Source[],
    private readonly axes: Axes,
    private readonly travelSpeed: number,
  ) {}

  /** `jobHead` and the element's own head tell how fast the head travels. */
  static async load(elements: LaserElement[], folder: string, axes: Axes, jobHead: string): Promise<RasterMotion> {
    const sources: Source[] = []
    for (const element of elements)
      sources.push({ element, powers: powerTable(element), picture: await loadGrey(picturePath(folder, element)) })
    const travelSpeed = lastTravelValue(`${jobHead}\n${elements[0].head ?? ''}`, 'F') ?? TRAVEL_SPEED
    return new RasterMotion(sources, axes, travelSpeed)
  }

  write(sink: MotionSink, pass = 0): void {
    const { processDirection, scanAngle, increaseAngle = 0, crossAngle } = this.sources[0].element
    // Some models tell the same angle in both places.
    const angle = (processDirection?.angle ?? scanAngle ?? 0) + pass * increaseAngle
    this.scan(sink, angle)
    if (crossAngle) this.scan(sink, angle + 90)
    sink.laserOff()
  }

  private scan(sink: MotionSink, angle: number): void {
    for (const sources of this.parts()) this.scanTogether(sink, sources, angle)
  }

  /** Pictures that are scanned in one go: all, or where asked each part of a picture that stands alone. */
  private *parts(): Generator<Source[]> {
    const [source] = this.sources
    const { element, picture, powers } = source
    const direct = element.processDirection?.direct ?? ''
    if (this.sources.length > 1 || !direct.startsWith('greedyTsp')) {
      yield this.sources
      return
    }
    const { x = 0, y = 0, overDist } = element
    const [pitchX, pitchY] = pixelPitch(picture, element)
    const gap = Math.max(2 * (overDist ?? 0), LEAST_GAP) / Math.min(pitchX, pitchY)
    const regions = splitRegions(picture, powers, gap)
    for (const region of nearestRegions(regions, direct.endsWith('BottomToTop'), picture.height)) {
      const part = region.picture()
      const place = { x: x + region.left * pitchX, y: y + region.top * pitchY }
      const size = { cWidth: part.width * pitchX, cHeight: part.height * pitchY }
      yield [{ element: { ...element, ...place, ...size }, picture: part, powers }]
    }
  }

  private scanTogether(sink: MotionSink, sources: Source[], angle: number): void {
    const frames = sources.map(({ picture, element }) =>
      scanFrame(picture, element, element.processDirection?.direct, angle),
    )
    const { bitmapScanMode, speed } = sources[0].element
    const oneWay = bitmapScanMode === 'oneWay'
    let forward = true
    let isFirst = true
    for (const band of bands(sources, frames)) {
      const stretches = forward ? band : band.reverse()
      const start = new LinePlace(stretches[0], this.axes).beyond(
        forward ? stretches[0].first : stretches[0].end,
        forward ? -1 : 1,
        stretches[0],
      )
      // The way back over a whole line takes most of the time unless the faster speed is chosen.
      if (oneWay && !isFirst && speed > this.travelSpeed) sink.burn(...start, 0, speed)
      sink.travel(...start)
      this.writeBand(sink, stretches, forward)
      if (!oneWay) forward = !forward
      isFirst = false
    }
  }

  private writeBand(sink: MotionSink, stretches: Stretch[], forward: boolean): void {
    for (const stretch of stretches) this.writeStretch(sink, stretch, forward)
    const last = stretches[stretches.length - 1]
    const [x, y] = new LinePlace(last, this.axes).beyond(forward ? last.end : last.first, forward ? 1 : -1, last)
    sink.burn(x, y, 0, last.source.element.speed)
  }

  private writeStretch(sink: MotionSink, stretch: Stretch, forward: boolean): void {
    const { source, frame, first, end } = stretch
    const { speed, bitmapEngraveMode, dotDuration } = source.element
    if (bitmapEngraveMode === 'dot' && dotDuration) return this.writeDots(sink, stretch, forward)
    const { powers } = source
    const { pixels } = frame
    const row = lineStart(frame, stretch.line)
    const { x, y, dx, dy } = new LinePlace(stretch, this.axes)
    if (forward) {
      sink.burn(Math.round(x + first * dx), Math.round(y + first * dy), 0, speed)
      for (let i = first; i < end;) {
        const power = powers[pixels[row + i]]
        do i++
        while (i < end && powers[pixels[row + i]] === power)
        sink.burn(Math.round(x + i * dx), Math.round(y + i * dy), power, speed)
      }
    } else {
      sink.burn(Math.round(x + end * dx), Math.round(y + end * dy), 0, speed)
      for (let i = end; i > first;) {
        const power = powers[pixels[row + i - 1]]
        do i--
        while (i > first && powers[pixels[row + i - 1]] === power)
        sink.burn(Math.round(x + i * dx), Math.round(y + i * dy), power, speed)
      }
    }
  }

  /** One pulse for each pixel: a short move whose length is what the head travels meanwhile. */
  private writeDots(sink: MotionSink, { source, frame, line, first, end }: Stretch, forward: boolean): void {
    const { speed, dotDuration = 0 } = source.element
    const pitch = Math.hypot(frame.alongX, frame.alongY)
    const half = Math.min(((speed / 60) * dotDuration) / 1e6 / pitch, 1) / 2
    const row = lineStart(frame, line)
    const place = new LinePlace({ frame, line }, this.axes)
    const step = forward ? 1 : -1
    for (let n = 0; n < end - first; n++) {
      const i = forward ? first + n : end - 1 - n
      const power = source.powers[frame.pixels[row + i]]
      if (!power) continue
      sink.burn(...place.at(i + 0.5 - half * step), 0, speed)
      sink.burn(...place.at(i + 0.5 + half * step), power, speed)
    }
  }
}

/** Scan lines from the first to the last; shares of different pictures at the same height make one line. */
function* bands(sources: Source[], frames: ScanFrame[]): Generator<Stretch[]> {
  if (frames.length === 1) {
    for (let line = 0; line < frames[0].lines; line++) {
      const stretch = stretchOf(sources[0], frames[0], line)
      if (stretch) yield [stretch]
    }
    return
  }
  const stretches = frames
    .flatMap((frame, i) => Array.from({ length: frame.lines }, (_, line) => stretchOf(sources[i], frame, line)))
    .filter((stretch) => stretch !== undefined)
    .sort((a, b) => a.across - b.across)
  let band: Stretch[] = []
  for (const stretch of stretches) {
    const pitch = Math.hypot(stretch.frame.acrossX, stretch.frame.acrossY)
    const isNext = band.length && stretch.across - band[0].across >= pitch * 0.999
    // Where pictures overlap the head would have to turn back within the line.
    if (isNext || band.some(({ along, alongEnd }) => stretch.along < alongEnd && along < stretch.alongEnd)) {
      yield band.sort((a, b) => a.along - b.along)
      band = []
    }
    band.push(stretch)
  }
  if (band.length) yield band.sort((a, b) => a.along - b.along)
}

/** Machine coordinates of a scan line: start and step of a pixel, in micrometres. */
class LinePlace {
  readonly x: number
  readonly y: number
  readonly dx: number
  readonly dy: number

  constructor({ frame, line }: Pick<Stretch, 'frame' | 'line'>, axes: Axes) {
    const startX = frame.originX + (line + 0.5) * frame.acrossX
    const startY = frame.originY + (line + 0.5) * frame.acrossY
    this.x = axes.exactX(startX)
    this.y = axes.exactY(startY)
    this.dx = axes.exactX(startX + frame.alongX) - this.x
    this.dy = axes.exactY(startY + frame.alongY) - this.y
  }

  at(pixel: number): [number, number] {
    return [Math.round(this.x + pixel * this.dx), Math.round(this.y + pixel * this.dy)]
  }

  /** The place before or behind a pixel where the head gets up to speed. */
  beyond(pixel: number, side: 1 | -1, { source, frame }: Stretch): [number, number] {
    const distance = source.element.overDist ?? 0
    return this.at(pixel + (side * distance) / Math.hypot(frame.alongX, frame.alongY))
  }
}

const lineStart = ({ fromLast, lines, length }: ScanFrame, line: number) =>
  (fromLast ? lines - 1 - line : line) * length

function stretchOf(source: Source, frame: ScanFrame, line: number): Stretch | undefined {
  const { pixels, length } = frame
  const { powers } = source
  const row = lineStart(frame, line)
  let first = 0
  while (first < length && !powers[pixels[row + first]]) first++
  if (first === length) return undefined
  let end = length
  while (!powers[pixels[row + end - 1]]) end--
  const x = frame.originX + (line + 0.5) * frame.acrossX + first * frame.alongX
  const y = frame.originY + (line + 0.5) * frame.acrossY + first * frame.alongY
  const pitch = Math.hypot(frame.alongX, frame.alongY)
  const across = Math.hypot(frame.acrossX, frame.acrossY)
  const along = (x * frame.alongX + y * frame.alongY) / pitch
  return {
    source,
    frame,
    line,
    first,
    end,
    along,
    alongEnd: along + (end - first) * pitch,
    across: (x * frame.acrossX + y * frame.acrossY) / across,
  }
}

/** Power for each grey value. White never burns. */
function powerTable(element: LaserElement): Uint16Array {
  const { power, powerMinMaxRange: [min, max] = [0, power], bitmapMode = '', processingType } = element
  const table = new Uint16Array(256)
  const isFill = processingType === 'FILL_VECTOR_ENGRAVING'
  if (isFill || DITHER_MODES.includes(bitmapMode)) return table.fill(isFill ? max : power, 0, 128)
  for (let grey = 0; grey < 255; grey++) table[grey] = Math.round(min + ((max - min) * (255 - grey)) / 255)
  return table
}
