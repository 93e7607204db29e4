/*
 * Starts one canvas application and exports functions that each put displays on it, put them to
 * use and return plain values for a caller to check. Three of them, rewriteRecords,
 * compareRecordOutlines and compareWithOutline, loop over eachCase, which places and clears the
 * displays for them; the others build and destroy their own. The pen of editPen is the exception:
 * it stays in the shared viewport for readPen, until the next function that empties the viewport
 * destroys it. The application draws no frames by itself, so a function that needs one asks for
 * it.
 */
import { Container } from 'pixi.js'
import { CanvasApplication, readPixels, worldMatrix } from '@/canvas/renderer'
import { getDisplayBounds } from '@/canvas/scene/display/bounds'
import { Display } from '@/canvas/scene/display/display'
import type { GraphicsDisplay } from '@/canvas/scene/display/graphics'
import type { PenDisplay } from '@/canvas/scene/display/pen'
import { DRAW_EVENT, type DisplayAttributes, type DisplayJSON, type DisplayType } from '@/canvas/scene/display/types'
import { getDisplayPathString } from '@/canvas/scene/export/outline'
import { renderDisplayImageData, type PixelReader, type RenderImageOptions } from '@/canvas/scene/export/render-image'
import { createDisplay } from '@/canvas/scene/json/factory'
import { displayJSONToPathData } from '@/canvas/scene/json/outline'
import { getJSONMatrix } from '@/canvas/scene/json/place'
import { selectDisplaysInArea } from '@/canvas/scene/pick/area-select'
import { hitTestDisplaysAtPoint } from '@/canvas/scene/pick/hit-test'
import {
  chainMatrices,
  createMatrix,
  getMatrixRelativeTo,
  rotationAbout,
  type Matrix2D,
  type PathData,
  type Point,
} from '@/geometry'

const app = new CanvasApplication({ width: 600, height: 400, antialias: true, autoStart: false })
document.body.append(app.canvas)
/**
 * Moved and doubled, so that viewport coordinates and stage coordinates can't be mixed up
 * unnoticed: the viewport's 10, 10 lies at 40, 30 on the stage. Results below are taken relative
 * to the viewport or to the display itself.
 */
const viewport = new Container({ x: 20, y: 10, scale: 2, isRenderGroup: true })
app.stage.addChild(viewport)

/**
 * The two lines differ in length, so that aligning them has something to move. A fontSize among
 * the values would win over the 30.
 */
const text = (values: object) => ({
  text: 'HE\nHELLO',
  style: { fontSize: 30, ...values } as DisplayAttributes['style'],
})

const SHAPES: Record<string, [DisplayType, DisplayAttributes]> = {
  circle: ['CIRCLE', { width: 40, height: 40, scale: { x: 0.01, y: 0.01 } }],
  ellipse: ['CIRCLE', { width: 60, height: 30, scale: { x: 0.01, y: 0.01 } }],
  rectangle: ['RECT', { width: 50, height: 30 }],
  'rounded rectangle': ['RECT', { width: 50, height: 30, radius: 9 }],
  line: ['LINE', { endPoint: { x: 40, y: -25 } }],
  'closed polygon': ['POLYGON', { points: [0, 0, 40, 5, 30, 40, 12, 20], isClosePath: true }],
  'open polygon': ['POLYGON', { points: [0, 0, 40, 5, 30, 40] }],
  'path with a hole': ['PATH', { dPath: 'M0 0H50V40H0Z M10 10H30V30H10Z', fillRule: 'evenodd' }],
  'curved path': ['PATH', { dPath: 'm5 5c20-20 40 30 40 10s-10 30-30 25q-20 0-10-35z' }],
  pen: [
    'PEN',
    {
      points: [
        { x: 0, y: 0 },
        { x: 40, y: 0 },
        { x: 40, y: 40 },
      ],
      controlPoints: {
        1: [
          { x: 30, y: -10 },
          { x: 50, y: 10 },
        ],
      },
      isClosePath: true,
    },
  ],
  text: ['TEXT', text({ align: 'right', letterSpacing: 2, leading: -3 })],
  'text on a curve': ['TEXT', text({ curveX: 30, curveY: -12 })],
}

/**
 * Each matrix is given as a, b, c, d, x, y. The mirrored one has a negative determinant: a point
 * at 10, 10 goes to 130 - 15 = 115 across and 40 + 10 = 50 down.
 */
const PLACES: Record<string, Matrix2D> = {
  plain: createMatrix(1, 0, 0, 1, 60, 50),
  turned: chainMatrices(rotationAbout({ x: 0, y: 0 }, 0.7), createMatrix(1, 0, 0, 1, 90, 60)),
  mirrored: createMatrix(-1.5, 0, 0, 1, 130, 40),
  skewed: createMatrix(1, 0.3, -0.6, 1.2, 90, 40),
}

/** Puts a shape in its place, in a plain or in a turned and stretched group. */
function place(name: string, matrix: Matrix2D, isGrouped: boolean): GraphicsDisplay {
  const [type, record] = SHAPES[name]
  const display = createDisplay(type, { layerColor: '#ff0000', ...record }) as GraphicsDisplay
  // Setting a display from a matrix replaces its scale, so the scale it was created with is read
  // first and multiplied in. A scale of 0.01 under the mirrored place becomes -0.015 across and
  // 0.01 down; without this step such a shape would lose its own size.
  const { x, y } = display.scale
  display.setFromMatrix(chainMatrices(createMatrix(x, 0, 0, y), matrix))
  const group = isGrouped ? viewport.addChild(new Display()) : viewport
  // The six values are all overwritten, so nothing of the group's present matrix remains. Without
  // the condition this would move the viewport itself, since group is the viewport for a shape
  // that stands alone.
  if (isGrouped) group.setFromMatrix(worldMatrix(group).set(1.2, 0.2, -0.1, 0.9, 5, 5))
  group.addChild(display)
  return display
}

/**
 * Twelve shapes in four places, alone and in a group, give 96 cases. A display lives only until
 * the loop asks for the next one, so whatever is needed of it must be read within the loop body.
 * Leaving the loop early would skip the clearing and leave the last display in the viewport.
 */
function* eachCase(): Generator<[string, GraphicsDisplay]> {
  for (const name of Object.keys(SHAPES)) {
    for (const [where, matrix] of Object.entries(PLACES)) {
      for (const isGrouped of [false, true]) {
        const display = place(name, matrix, isGrouped)
        yield [`${name}, ${where}${isGrouped ? ', in a group' : ''}`, display]
        // Takes out whatever the loop body has added as well, such as the copy in rewriteRecords,
        // so that it can't show up in the next case. With children: true a group takes its shape
        // with it.
        for (const child of viewport.removeChildren()) child.destroy({ children: true })
      }
    }
  }
}

/**
 * Numbers to six digits; whole objects as text. Short ones often lie in the middle, where the last bit would decide.
 */
const comparable = (value: unknown): string =>
  JSON.stringify(value, (_key, part) => (typeof part === 'number' ? Number((part + 3e-8).toFixed(6)) + 0 : part))

/** The letters of a text are other displays each time. */
const withoutLetterIds = ({ charJSONs, ...record }: DisplayJSON): DisplayJSON => ({
  ...record,
  ...(charJSONs && { charJSONs: charJSONs.map((letter) => ({ ...letter, id: '', groupTag: '' })) }),
})

/** Writes each display's record, makes a display from it and writes that one's: answers what differs. */
export function rewriteRecords(): string[] {
  const faults: string[] = []
  for (const [name, display] of eachCase()) {
    const record = withoutLetterIds(display.toJSON(viewport))
    // The copy goes straight into the viewport, even when the first display stood in a group, so
    // its place has to come from the offsets written relative to the viewport. They follow the
    // spread to win over an x or y of the record.
    const copy = viewport.addChild(createDisplay(record.type, { ...record, x: record.offsetX, y: record.offsetY })!)
    const rewritten = withoutLetterIds(copy.toJSON(viewport))
    for (const key of Object.keys(record) as (keyof typeof record)[]) {
      // How the display stood in its own group is of no use to anyone else.
      if (key === 'localSkew') continue
      // Compared as text, so nested objects and arrays count too. 0.1234565 and 0.12345649999 both
      // become 0.123457 here, because comparable adds its small shift before it rounds.
      if (comparable(record[key]) !== comparable(rewritten[key])) {
        faults.push(`${name}: ${key} ${comparable(record[key])} became ${comparable(rewritten[key])}`)
      }
    }
  }
  return faults
}

/** The outline told by a record alone against that of the display: answers where they lie apart. */
export function compareRecordOutlines(): string[] {
  const faults: string[] = []
  for (const [name, display] of eachCase()) {
    const record = display.toJSON(viewport)
    const told = displayJSONToPathData(record).transform(getJSONMatrix(record))
    const live = display.toPathData().transform(getMatrixRelativeTo(display, viewport))
    // Commands without values add nothing to the list, so the comparison rests on coordinates and
    // not on the kinds of commands.
    const numbers = (path: PathData) => path.commands.flatMap(({ values = [] }) => values)
    const a = numbers(told)
    const b = numbers(live)
    // The lengths must be compared first: a number without a partner would give NaN, which is
    // never greater than the tolerance, and the difference would pass unnoticed.
    if (a.length !== b.length || a.some((n, i) => Math.abs(n - b[i]) > 1e-4)) faults.push(name)
  }
  return faults
}

/**
 * Both pictures cover this region, so that one index means the same pixel in either.
 */
const REGION = { x: 0, y: 0, width: 240, height: 160 }

/** Draws each display, and the outline of its job on a plain canvas: answers the share of pixels that differ. */
export function compareWithOutline(isFill: boolean): Record<string, number> {
  const shares: Record<string, number> = {}
  for (const [name, display] of eachCase()) {
    display.toggleFill(isFill)
    const seen = readPixels(app.renderer, viewport, { region: REGION, matrix: createMatrix() }).data
    const context = new OffscreenCanvas(REGION.width, REGION.height).getContext('2d')!
    const path = new Path2D(getDisplayPathString(display, viewport, { keepCurve: true }))
    // The plain canvas draws its line wider when there is no fill, which leaves room for small
    // shifts of a thin line. With a fill the line of 1 reaches half a pixel beyond the edge.
    context.lineWidth = isFill ? 1 : 2.5
    context.strokeStyle = context.fillStyle = '#f00'
    context.stroke(path)
    if (isFill) context.fill(path, display.fillRule)
    const burnt = context.getImageData(0, 0, REGION.width, REGION.height).data
    let differing = 0
    let drawn = 0
    // Starts at the fourth byte and goes on in fours, so it looks at the opacity of each pixel and
    // not at its colour.
    for (let i = 3; i < seen.length; i += 4) {
      if (seen[i]) drawn++
      // Edges may differ by part of a pixel.
      if (seen[i] > 200 && burnt[i] === 0) differing++
      // The other direction counts for fills alone: the line of 2.5 may well cover pixels that the
      // display leaves empty.
      if (isFill && burnt[i] === 255 && seen[i] === 0) differing++
    }
    // A display that draws nothing counts as wholly different, where 0 / 0 would give NaN. With
    // 600 pixels drawn, 3 differing ones give 0.005.
    shares[name] = drawn ? differing / drawn : 1
  }
  return shares
}

type Drawn = [type: 'RECT' | 'CIRCLE' | 'LINE', from: Point, to: Point, shiftKey?: boolean]

/** Draws a shape as a pointer would, by way of a third point; answers its place, its size and the events. */
export function drawShape(...[type, from, to, shiftKey = false]: Drawn) {
  const display = viewport.addChild(createDisplay(type)!)
  const events: string[] = []
  // Listens before the start, so that events fired by start itself are caught, in their order.
  for (const name of Object.values(DRAW_EVENT)) display.on(name, () => events.push(name))
  display.start(from)
  display.update({ x: 50, y: 60 })
  display.update(to, { shiftKey })
  // Taken before end, so that stayed tells whether finishing the shape moved or resized it.
  const seen = getDisplayBounds(display, viewport)
  display.end(to, { shiftKey })
  const { offsetX, offsetY, width, height, endPoint } = display.toJSON(viewport)
  const stayed = comparable(seen) === comparable(getDisplayBounds(display, viewport))
  display.destroy()
  return { at: [offsetX, offsetY], size: endPoint ? [endPoint.x, endPoint.y] : [width, height], stayed, events }
}

/** Clicks a pen through points: answers its path and the events. */
export function drawPen(points: Point[]) {
  const pen = viewport.addChild(createDisplay('PEN')!)
  const events: string[] = []
  for (const name of Object.values(DRAW_EVENT)) pen.on(name, () => events.push(name))
  for (const point of points) {
    // Moves to the point before pressing there, as a pointer does, so the pen gets an update ahead
    // of each start.
    pen.update(point)
    pen.start(point)
  }
  const path = pen.getSVGData({ relativeObj: pen }).attrs.d
  pen.destroy({ children: true })
  return { path, events, isClosed: pen.isClosePath }
}

/** What shapes make of being stretched. */
export function stretchShapes() {
  const element = document.createElementNS('http://www.w3.org/2000/svg', 'rect')
  for (const name of ['width', 'height']) element.setAttribute(name, '40')
  const imported = viewport.addChild(createDisplay('RECT')!)
  imported.embedRect(element, { r: 5 })
  // The scale is set to 2 twice, and the second pass starts from what the first has left. This
  // shows whether the radius holds when a rectangle is stretched again and again.
  const radii = [1, 2].map(() => {
    imported.scale.set(2, 2)
    imported.transformUpdate()
    return imported.radius
  })
  // A radius of 5 is more than half of either side, 5 across being the limit and 2 down, so the
  // record shows what becomes of a radius too large for the height.
  const drawn = viewport.addChild(createDisplay('RECT', { width: 10, height: 4, radius: 5 })!)
  const level = viewport.addChild(createDisplay('LINE', { endPoint: { x: 10, y: 0 } })!)
  level.scale.set(3, 3)
  level.transformCommit()
  const path = viewport.addChild(createDisplay('PATH', { dPath: 'M0 0L10 0L10 10' })!)
  path.updatePath({}, { matrix: createMatrix(2, 0, 0, 2) })
  // Everything is read into the result before the viewport is emptied, since the displays are
  // destroyed there.
  const result = {
    radii,
    clamped: drawn.toJSON(viewport).radius,
    level: [level.scale.x, level.scale.y],
    baked: [path.dPath, path.scale.x, path.width, path.isClosePath],
  }
  for (const child of viewport.removeChildren()) child.destroy({ children: true })
  return result
}

/**
 * Set by editPen and read by readPen, which fails if no pen has been put up yet.
 */
let edited: PenDisplay | undefined

export function editPen(points: Point[]): void {
  edited = viewport.addChild(createDisplay('PEN', { points })!)
  edited.enterEditMode()
  app.render()
}

/** The path as it is now; the next frame lets pointers find it. */
export function readPen() {
  app.render()
  return edited!.getSVGData({ relativeObj: edited }).attrs.d
}

const RING = 'M0 0H60V60H0Z M20 20H40V40H20Z'

/** Which of a turned ring, a line and a hidden corner a tap or a rubber band catches. */
export function pick() {
  // Turned about its origin at 100, 20, the ring has its middle at about 100, 62 and its bounding
  // box from about 58 to 142 across. The hole becomes a diamond that reaches about 14 from the
  // middle.
  const ring = createDisplay('PATH', { name: 'ring', x: 100, y: 20, angle: 45, dPath: RING, fillRule: 'evenodd' })!
  const line = createDisplay('LINE', { name: 'line', x: 10, y: 10, endPoint: { x: 40, y: 0 } })!
  const displays = [ring, line]
  viewport.addChild(...displays)
  const names = (found: Display[]) => found.map(({ name }) => name).join()
  const band = (x1: number, y1: number, x2: number, y2: number, isPrecise: boolean) =>
    names(selectDisplaysInArea({ x: x1, y: y1 }, { x: x2, y: y2 }, displays, viewport, isPrecise))
  // The first band has its corners the wrong way round. The others lie inside the hole, in a
  // corner of the bounding box that the ring doesn't reach, and across its frame; each is tried
  // precisely and loosely. The last two taps are 2 and 5 below the line.
  const result = {
    taps: [
      [100, 30],
      [30, 12],
      [30, 15],
    ].map(([x, y]) => names(hitTestDisplaysAtPoint({ x, y }, displays, viewport))),
    all: band(200, 200, 0, 0, true),
    hole: [band(95, 57, 105, 67, true), band(95, 57, 105, 67, false)],
    boxCorner: [band(60, 20, 75, 35, true), band(60, 20, 75, 35, false)],
    side: [band(70, 40, 90, 60, true), band(70, 40, 90, 60, false)],
  }
  for (const child of viewport.removeChildren()) child.destroy({ children: true })
  return result
}

/** The picture of a filled rectangle drawn under limits, and how much of it is covered. */
export function renderSizes(width: number, height: number, options: RenderImageOptions) {
  const display = viewport.addChild(createDisplay('RECT', { x: 7, y: 9, width, height, isFill: true })!)
  const read: PixelReader = (object, pixelOptions) => readPixels(app.renderer, object, pixelOptions)
  const { imageData, imageDataScale } = renderDisplayImageData(read, display, options)
  display.destroy()
  const { data } = imageData
  // Every fourth byte is an opacity, and the bytes divided by four are the pixels. With 8 pixels,
  // 7 of them more than half opaque, the share is 0.875 and is answered as 0.9.
  const filled = data.filter((value, i) => i % 4 === 3 && value > 127).length / (data.length / 4)
  return { size: [imageData.width, imageData.height], scale: imageDataScale, filled: Number(filled.toFixed(1)) }
}

/** A mask with a window and a thick frame, as plugins draw them: its colours along a line through the middle. */
export function drawByHand() {
  const display = viewport.addChild(createDisplay('RECT')!)
  const child = display.addChild(createDisplay('RECT', { x: 20, y: 20, width: 10, height: 10 })!)
  // Drawn twice, so that clear has something to remove. The child must survive it, which the
  // result checks.
  for (let i = 0; i < 2; i++) {
    display.clear().lineStyle({ width: 4, color: 0x0000ff, alignment: 0 }).beginFill(0x00ff00).drawRect(0, 0, 60, 60)
    display.lineStyle(undefined).beginHole().drawRect(15, 15, 30, 30).endHole().endFill()
  }
  const { data } = readPixels(app.renderer, display, { region: { x: 0, y: 0, width: 60, height: 60 } })
  // Row 40 runs below the child, which ends at 30, so it crosses just the parent's own drawing.
  // With 60 pixels to a row, it starts at pixel 2400. The hole spans 15 to 45, so 17 and 40 fall
  // into it while 10 and 50 meet the fill.
  const result = {
    colors: [1, 10, 17, 40, 50].map((x) => [...data.subarray((40 * 60 + x) * 4, (40 * 60 + x) * 4 + 4)].join()),
    hits: [10, 30].map((x) => display.containsPoint({ x, y: 40 })),
    size: [display.width, display.height],
    children: display.displays.length === 1 && display.displays[0] === child,
  }
  display.destroy({ children: true })
  return result
}
