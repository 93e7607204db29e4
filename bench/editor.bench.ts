/*
 * Drives the whole editor in a browser and measures idle drawing, loading, memory, dragging,
 * changes of power and pauses with 5,000 elements, then dragging a mask over a photo. The helpers
 * run their code inside the page and time it with the page's own clock, so waiting for frames
 * doesn't count. State carries over: the elements put in once serve the measures after them, until
 * the mask replaces them. Long waits let delayed work finish, so that it doesn't fall into the
 * next measure.
 */
import type { DisplayJSON } from '@/canvas/scene/display/types'
import { drawShapes } from '../e2e/editor'
import { startApp } from '../e2e/harness'
import { measure } from './runner'

const app = await startApp({ hasGraphicsCard: true })
const { page } = app

/** Longer than a changed page waits for its picture, and for being saved. */
const SETTLED = 12_000

/** Answers how long the script took. */
const add = (count: number) =>
  page.evaluate((count) => {
    const canvas = dCanvasManager.pages.canvas!
    // A square grid over 190 x 190: 5,000 elements need 71 columns, about 2.7 apart, so elements
    // of size 1 don't overlap.
    const columns = Math.ceil(Math.sqrt(count))
    const shapes = [
      { type: 'RECT', radius: 0 },
      { type: 'CIRCLE' },
      { type: 'PATH', dPath: 'M0 0C2 3 3 -3 5 0L5 4L0 4Z', fillRule: 'nonzero', isClosePath: true },
    ]
    const displays = Array.from({ length: count }, (_, i) => ({
      ...shapes[i % 3],
      id: 'n' + i,
      width: 1,
      height: 1,
      angle: 0,
      scale: { x: 1, y: 1 },
      skew: { x: 0, y: 0 },
      pivot: { x: 0, y: 0 },
      x: ((i % columns) * 190) / columns,
      y: (Math.floor(i / columns) * 190) / columns,
      zOrder: i + 1,
      groupTag: '',
    }))
    // Emptying the page comes before the clock starts, so clearing away the former elements isn't
    // counted.
    canvas.page.remove('all', { tells: false })
    const started = performance.now()
    // The given ids have to stay, because `drag` and `changePower` look elements up by names such
    // as `n2499`.
    const options = { createNewID: false, autoSelected: false }
    putOnPage(displays as DisplayJSON[], options)
    // Draws at once, so that the first picture is part of the time and isn't left to the next
    // frame.
    canvas.app.render()
    return performance.now() - started
  }, count)

/** Moves an element, which may have been moved before, and answers how long the script took for a step. */
const drag = (id: string) =>
  page.evaluate(async (id) => {
    const canvas = dCanvasManager.pages.canvas!
    canvas.selection.set(canvas.selection.targets().filter((display) => display.id === id))
    canvas.transformer.translateGroup({ x: 0.7, y: 0.3 })
    canvas.transformer.commitGroup()
    // Read after the small move above, so that the pointer goes down on the middle of the element
    // where it is now.
    const { x, y, width, height } = canvas.selection.displays[0].getBounds()
    // Sends a made-up mouse event with the main button held. A step is one pixel to the right and
    // half a pixel down from the middle.
    const pointer = (type: string, step: number) => {
      const { left, top } = canvas.view.getBoundingClientRect()
      const place = { clientX: left + x + width / 2 + step, clientY: top + y + height / 2 + step / 2 }
      const about = { bubbles: true, pointerId: 1, pointerType: 'mouse', isPrimary: true, button: 0, buttons: 1 }
      canvas.view.dispatchEvent(new PointerEvent(type, { ...about, ...place }))
    }
    pointer('pointerdown', 0)
    let total = 0
    for (let step = 1; step <= 40; step++) {
      // The clock covers the event's handlers and one forced drawing. Waiting for the next frame
      // comes after it has been read, so the screen's refresh rate doesn't matter.
      const started = performance.now()
      pointer('pointermove', step)
      canvas.app.render()
      total += performance.now() - started
      await new Promise(requestAnimationFrame)
    }
    pointer('pointerup', 40)
    return total / 40
  }, id)

/** Types a power for some elements, or for all, and answers how long the script takes until the forms show it. */
const changePower = (ids?: string[]) =>
  page.evaluate(async (ids) => {
    const { selection } = dCanvasManager.pages.canvas!
    if (ids) selection.setIds(ids)
    else selection.selectAll()
    // Gives what the new selection sets off a second to finish, so that it isn't charged to the
    // first change.
    await new Promise((done) => setTimeout(done, 1000))
    const { editor } = DE.deviceManager.machine!.app
    let total = 0
    // Ten different values, so each step after the first surely changes the power.
    for (let power = 11; power <= 20; power++) {
      const started = performance.now()
      editor.changeSelection('power', power)
      // Merely reads both properties, so that whatever work their getters do falls within the
      // timed part.
      void [editor.page, editor.selection]
      total += performance.now() - started
      await new Promise(requestAnimationFrame)
    }
    return total / 10
  }, ids)

/** A photo in the middle of the page, from which a circle is being cut. */
async function beginMask() {
  const base64 = await page.evaluate(() => {
    dCanvasManager.pages.canvas!.page.remove('all', { tells: false })
    const photo = Object.assign(document.createElement('canvas'), { width: 2000, height: 2000 })
    const context = photo.getContext('2d')!
    const pixels = context.createImageData(2000, 2000)
    // Every fourth byte is the alpha and becomes 255, so the photo is opaque. The others get a
    // fixed pattern below 251, the same in each run.
    pixels.data.forEach((_, i) => {
      pixels.data[i] = i % 4 === 3 ? 255 : (i * i) % 251
    })
    context.putImageData(pixels, 0, 0)
    return photo.toDataURL()
  })
  await drawShapes(page, { type: 'BITMAP', id: 'photo', base64, width: 150, height: 150, x: 20, y: 20 })
  await drawShapes(page, { type: 'CIRCLE', id: 'shape', width: 60, height: 60, x: 40, y: 40 })
  // Both elements must be on the page first, as the mode is given their ids.
  await page.evaluate(() => {
    const canvas = dCanvasManager.pages.canvas!
    canvas.modes.updateSubEditMode('BITMAP_MASK', { target: 'photo', shape: 'shape' })
  })
}

try {
  await page.getByRole('button', { name: 'Agree and continue' }).tap()
  await page.getByRole('button', { name: 'New project' }).first().tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.getByRole('button', { name: 'TK2', exact: true }).first().tap()
  await page.waitForURL(/#\/editor/)
  await add(20)
  await page.evaluate(() => dCanvasManager.pages.canvas!.selection.selectAll())
  await page.waitForTimeout(SETTLED)
  await measure('pictures drawn by an untouched editor in 5 s', '', 0, () =>
    page.evaluate(async () => {
      // The renderer's runner calls the method named `postrender` on what is added to it, here a
      // counter. The target is 0: with nothing going on, the editor shouldn't draw. The counter is
      // removed so that it doesn't stay on through the later measures.
      const { postrender } = dCanvasManager.pages.canvas!.app.renderer.runners
      let count = 0
      const counter = { postrender: () => count++ }
      postrender.add(counter)
      await new Promise((done) => setTimeout(done, 5000))
      postrender.remove(counter)
      return count
    }),
  )
  await measure('5,000 elements put into the editor', 'ms', 400, () => add(5000))
  await page.waitForTimeout(SETTLED)
  const session = await page.context().newCDPSession(page)
  await measure('script memory with 5,000 elements', 'MB', 30, async () => {
    // Collects garbage first, so that the number is what the page really holds and not what it has
    // yet to free.
    await session.send('HeapProfiler.collectGarbage')
    return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6
  })
  // A rectangle: its corners stay round, however it is stretched.
  await measure('a step of dragging one of 5,000 in the editor', 'ms', 12, () => drag('n2499'))
  await measure('another power for one of 5,000', 'ms', 4, () => changePower(['n2499']))
  await measure('another power for all of 5,000', 'ms', 20, () => changePower())
  await measure('longest pause in the 10 s after a change among 5,000', 'ms', 100, () =>
    page.evaluate(async () => {
      const canvas = dCanvasManager.pages.canvas!
      canvas.selection.setIds(['n2500'])
      await new Promise((done) => setTimeout(done, 1000))
      canvas.transformer.translateGroup({ x: 1, y: 0 })
      canvas.transformer.commitGroup()
      // The move itself is another measure.
      await new Promise((done) => setTimeout(done))
      const end = performance.now() + 10_000
      let longest = 0
      // Timers of no delay follow one another for 10 s, and the longest gap between two of them is
      // the answer. A script that blocks the page for 80 ms shows up as a gap of at least 80.
      // Browsers space such chained timers some milliseconds apart, so the result doesn't reach 0.
      for (let last = performance.now(); last < end;) {
        await new Promise((done) => setTimeout(done))
        const now = performance.now()
        longest = Math.max(longest, now - last)
        last = now
      }
      return longest
    }),
  )
  await beginMask()
  await measure('a step of dragging a mask over a photo, 2000 x 2000', 'ms', 8, () => drag('shape'))
} finally {
  await app.close()
}
