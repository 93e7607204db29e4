/*
 * Sets up one canvas application in a host of 400 by 300 pixels and offers functions that draw in
 * it, drive it and return plain values for a test to compare. They share the one app and its
 * stage, so what one leaves behind is there for the next. The square that placeTarget adds is what
 * the drag notes refer to, and loseContext later reads a point inside it. The notes gather in a
 * list of the module until takeEvents empties it.
 */
import { BlurFilter, Container, Graphics } from 'pixi.js'
import { CanvasApplication, followDrag, readPixels, type CanvasPointerEvent } from '@/canvas/renderer'
import { createMatrix } from '@/geometry'

const host = document.createElement('div')
host.style.cssText = 'width: 400px; height: 300px'
document.body.append(host)

const app = new CanvasApplication({ autoStart: false, antialias: true, autoDensity: true })
host.append(app.canvas)
app.followSize(host)

const square = (size: number, color: number, alpha = 1) => new Graphics().rect(0, 0, size, size).fill({ color, alpha })

/**
 * Pixels lie row by row with four bytes each: (4, 5) in a picture 20 wide starts at byte (5 * 20 +
 * 4) * 4 = 416.
 */
const pixelAt = ({ data, width }: ImageData, x: number, y: number): number[] => {
  const start = (y * width + x) * 4
  return [...data.subarray(start, start + 4)]
}

/** Reads one object among others in a turned and scaled parent, then the screen. */
export function readObjects() {
  const parent = app.stage.addChild(new Container({ x: 50, y: 50, rotation: 1, scale: 3 }))
  const below = parent.addChild(square(20, 0x0000ff))
  const object = parent.addChild(new Container({ x: 5, visible: false }))
  object.addChild(square(10, 0xff0000, 0.5))
  const above = parent.addChild(square(20, 0x00ff00))

  // The width falls just short of 20, so the size in the result tells how a fraction is rounded.
  const seen = readPixels(app.renderer, object, { region: { x: 0, y: 0, width: 19.9999, height: 10 } })
  const large = readPixels(app.renderer, object, {
    region: { x: 0, y: 0, width: 10, height: 10 },
    matrix: createMatrix(),
    resolution: 2,
  })
  const mask = object.addChild(new Graphics().rect(2, 2, 3, 3).fill(0))
  object.mask = mask
  // With the region starting at the object's x of 5, (3, 3) falls inside the mask, which spans 2
  // to 5, while (1, 1) and (6, 6) fall outside it.
  const masked = readPixels(app.renderer, object, { region: { x: 5, y: 0, width: 10, height: 10 } })
  object.mask = null
  object.filters = [new BlurFilter({ strength: 2 })]
  // The region starts at y -5, so (4, 10) in the picture is y 5, one pixel left of the square's
  // edge at x 5. Only the blur can give it any alpha.
  const blurred = readPixels(app.renderer, object, { region: { x: 0, y: -5, width: 20, height: 20 } })

  app.render()
  const screen = readPixels(app.renderer, app.stage, { region: { x: 0, y: 0, width: 100, height: 100 } })
  // Gathered before the parent is destroyed, because the child order and the visibility are read
  // from the live objects.
  const result = {
    size: [seen.width, seen.height],
    outside: pixelAt(seen, 4, 5),
    inside: pixelAt(seen, 5, 5),
    large: [large.width, pixelAt(large, 19, 19)],
    masked: [pixelAt(masked, 1, 1), pixelAt(masked, 3, 3), pixelAt(masked, 6, 6)],
    blurReachesOut: pixelAt(blurred, 4, 10)[3] > 0,
    isHiddenAgain: !object.visible,
    order: [below, object, above].map((child) => parent.getChildIndex(child)),
    screen: pixelAt(screen, 50, 60),
  }
  parent.destroy({ children: true })
  return result
}

const seen: string[] = []

/** Something to press at (100, 100), 40 pixels wide, in a container that hears everything. */
export function placeTarget(): void {
  const stage = app.stage
  stage.eventMode = 'static'
  // Without a hit area a container is hit only through its children; this one lets the stage hear
  // pointers beside the square too.
  stage.hitArea = app.screen
  const target = stage.addChild(square(40, 0xff0000))
  target.position.set(100, 100)
  const note = (name: string) => (event: CanvasPointerEvent) => {
    const touches = 'touches' in event.domEvent ? event.domEvent.touches.length : 'none'
    const { x, y } = event.getLocalPosition(target)
    seen.push(`${name} ${Math.round(x)},${Math.round(y)} touches ${touches}${event.isInView ? '' : ' outside'}`)
  }
  // The end is noted under the event's own type, so different ways of ending a drag can be told
  // apart.
  followDrag(target, { start: note('start'), move: note('move'), end: (event) => note(event.type)(event) })
  app.render()
}

/**
 * Empties the array in place, because the handlers keep writing to this same one.
 */
export const takeEvents = (): string[] => seen.splice(0)

export function resizeHost(): number[] {
  host.style.width = '500px'
  window.dispatchEvent(new Event('resize'))
  return [app.screen.width, app.screen.height]
}

export const screenSize = (): number[] => [app.screen.width, app.screen.height]

export function narrowHost(): void {
  host.style.width = '300px'
}

/** More canvases than a browser keeps contexts for, one after the other; the first one goes on. */
export function openManyCanvases(): boolean {
  for (let i = 0; i < 20; i++) {
    const other = new CanvasApplication({ width: 10, height: 10, autoStart: false })
    other.stage.addChild(square(5, 0xff0000))
    other.render()
    // Browsers drop the oldest context when too many are alive, and the app's is older than these,
    // so it lasts only if each one is given up here.
    other.destroy()
  }
  return !app.renderer.gl.isContextLost()
}

export async function loseContext(): Promise<number[]> {
  const { loseContext } = app.renderer.context.extensions
  loseContext!.loseContext()
  // A context can be restored only after its loss has been announced, which happens in a later
  // task.
  await new Promise((done) => setTimeout(done, 50))
  loseContext!.restoreContext()
  // The restored event is also sent in a later task, so listening after the call does not miss it.
  await new Promise((done) => app.canvas.addEventListener('webglcontextrestored', done, { once: true }))
  return pixelAt(readPixels(app.renderer, app.stage, { region: app.screen }), 120, 120)
}
