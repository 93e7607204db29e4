/*
 * Measures the script time of loading, panning, zooming, dragging and writing outlines for a given
 * number of small displays. Records come from recordOf, and frameTime times one change together
 * with its render, which average repeats. The steps run in order on the same displays, so later
 * ones see the viewport as earlier ones left it.
 */
import { Container } from 'pixi.js'
import { CanvasApplication } from '@/canvas/renderer'
import { getDisplayPathString } from '@/canvas/scene/export/outline'
import { createDisplay } from '@/canvas/scene/json/factory'
import type { DisplayAttributes } from '@/canvas/scene/display/types'
import type { GraphicsDisplay } from '@/canvas/scene/display/graphics'

const app = new CanvasApplication({ width: 900, height: 600, antialias: true, autoStart: false })
document.body.append(app.canvas)
const viewport = app.stage.addChild(new Container({ isRenderGroup: true }))

const SHAPES: DisplayAttributes[] = [
  { type: 'RECT', width: 8, height: 6, radius: 1 },
  { type: 'CIRCLE', width: 8, height: 8, scale: { x: 0.01, y: 0.01 } },
  { type: 'PATH', dPath: 'M0 0C3 3 6 0 8 4S3 9 2 7Q0 6 0 0Z' },
  { type: 'LINE', endPoint: { x: 8, y: 5 } },
]

/**
 * Lays the shapes out in rows of 80. Number 85 is a circle at x 5 * 11 = 55 and y 9. Every eighth
 * shape is filled, which is always a rectangle.
 */
const recordOf = (i: number): DisplayAttributes => ({
  ...SHAPES[i % SHAPES.length],
  x: (i % 80) * 11,
  y: Math.floor(i / 80) * 9,
  zOrder: i + 1,
  layerColor: '#2366ff',
  isFill: i % 8 === 0,
})

/** Script time of a frame; the software graphics card is waited for first. */
function frameTime(change: () => void): number {
  const { gl } = app.renderer
  // Reading a pixel back makes the graphics card finish earlier work, which would otherwise count
  // towards this frame.
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
  const started = performance.now()
  change()
  app.render()
  return performance.now() - started
}

const average = (frames: number, change: (i: number) => void): number => {
  let total = 0
  for (let i = 0; i < frames; i++) total += frameTime(() => change(i))
  return total / frames
}

/** Milliseconds for each thing that a canvas does all the time. */
export function measureDisplays(count: number) {
  const records = Array.from({ length: count }, (_, i) => recordOf(i))
  const load = frameTime(() => viewport.addChild(...records.map((record) => createDisplay(record.type!, record)!)))
  // A copy of the list, since destroying a display takes it out of the viewport's children during
  // the last loop.
  const displays = [...viewport.children] as GraphicsDisplay[]
  const pan = average(20, (i) => viewport.position.set(i, i))
  const zoom = average(20, (i) => viewport.scale.set(1 + i / 50))
  // Moves a different display in each frame, so count must be at least 20.
  const drag = average(20, (i) => displays[i].position.set(i, i))
  const started = performance.now()
  for (const display of displays) getDisplayPathString(display, viewport, { keepCurve: true })
  const outlines = performance.now() - started
  for (const display of displays) display.destroy()
  return { load, pan, zoom, drag, outlines }
}
