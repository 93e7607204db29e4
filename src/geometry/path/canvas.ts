/*
 * Replays path data as drawing calls on a 2-D canvas context, and builds on that to cut an image
 * to a path. The sink passes lines and curves straight through and converts arcs to the centre
 * form that the canvas expects. For an image, the canvas is sized and its axes are set first, then
 * the path is laid down as a clip or a painted mask, and the picture comes last.
 */
import { addRectToBounds, emptyBounds, type Rect } from '../bounds'
import { rotationAbout } from '../matrix'
import { arcOfCommand } from './arc'
import type { PathSink, PathWalk } from './commands'
import { PathData } from './path-data'
import { FILL_RULE, type FillRule } from './shape'

type Pen = Pick<
  CanvasRenderingContext2D,
  'moveTo' | 'lineTo' | 'quadraticCurveTo' | 'bezierCurveTo' | 'ellipse' | 'closePath'
>

class CanvasSink implements PathSink {
  constructor(private readonly pen: Pen) {}

  moveTo(x: number, y: number): void {
    this.pen.moveTo(x, y)
  }

  lineTo(x: number, y: number): void {
    this.pen.lineTo(x, y)
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void {
    this.pen.quadraticCurveTo(cx, cy, x, y)
  }

  bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number): void {
    this.pen.bezierCurveTo(ax, ay, bx, by, x, y)
  }

  ellipticalArcTo(
    rx: number,
    ry: number,
    rotation: number,
    largeArc: number,
    sweep: number,
    x: number,
    y: number,
    { fromX, fromY }: PathWalk,
  ): void {
    const arc = arcOfCommand(fromX, fromY, [rx, ry, rotation, largeArc, sweep, x, y])
    // No arc comes back for a zero radius or for equal end points, so a line keeps the pen moving
    // to the end point.
    if (!arc) this.pen.lineTo(x, y)
    else {
      const { cx, cy, xAxisRotation, startAngle, endAngle, anticlockwise } = arc
      // Takes the radii from `arc`, since given ones may be too short: radius 1 from (0, 0) to (4,
      // 0) becomes 2.
      this.pen.ellipse(cx, cy, arc.rx, arc.ry, xAxisRotation, startAngle, endAngle, anticlockwise)
    }
  }

  closePath(): void {
    this.pen.closePath()
  }
}

/** Adds a path to the current path of a 2-D canvas. */
export function drawPathOnCanvas(pen: Pen, path: string | PathData): void {
  const data = path instanceof PathData ? path : new PathData().addString(path)
  // Neither begins a path nor paints it; both are left to the caller.
  data.runOn({ path: new CanvasSink(pen), unArc: false })
}

interface ClipImageOptions<C> {
  createCanvas: (width: number, height: number) => C
  /** The picture's turn in radians. */
  imgRotation?: number
  /** "clip" cuts sharply; "composition" lets the path's own line count as inside. */
  mode?: 'composition' | 'clip'
  imgLocalBounds?: Rect
  fillRule?: FillRule
}

type ClipCanvas = {
  getContext(type: '2d'): CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null
}

/** The part of an image inside a path, on a new canvas as large as the turned image. */
export function clipImageByPath<C extends ClipCanvas>(
  image: Exclude<CanvasImageSource, SVGImageElement | VideoFrame>,
  path: string | PathData,
  {
    createCanvas,
    imgRotation = 0,
    mode = 'composition',
    imgLocalBounds,
    fillRule = FILL_RULE.NONZERO,
  }: ClipImageOptions<C>,
): C {
  const width = 'naturalWidth' in image ? image.naturalWidth : image.width
  const height = 'naturalHeight' in image ? image.naturalHeight : image.height
  const turn = rotationAbout({ x: 0, y: 0 }, imgRotation)
  // A 100 by 50 image under a quarter turn spans x from -50 to 0 and y from 0 to 100, so the
  // canvas is 50 by 100 and the origin moves right by 50.
  const box = addRectToBounds(emptyBounds(), imgLocalBounds ?? { x: 0, y: 0, width, height }, turn)
  const canvas = createCanvas(box.maxX - box.minX, box.maxY - box.minY)
  const context = canvas.getContext('2d')
  if (!context) return canvas
  // The shift has to precede the rotation, or it would run along the turned axes.
  context.translate(-box.minX, -box.minY)
  context.rotate(imgRotation)
  context.beginPath()
  drawPathOnCanvas(context, path)
  if (mode === 'clip') context.clip(fillRule)
  else {
    // Full opacity matters because the mask's alpha scales the picture drawn over it.
    context.strokeStyle = context.fillStyle = 'rgba(0, 0, 0, 1)'
    context.stroke()
    context.fill(fillRule)
    // From here on, new pixels survive only where the mask has been painted, so this must follow
    // the stroke and fill.
    context.globalCompositeOperation = 'source-in'
  }
  context.drawImage(image, 0, 0)
  return canvas
}
