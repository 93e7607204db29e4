/*
 * Opens the preview of a design on a curved surface and measures the script time of a frame while
 * the mouse turns it. The measured points are handed to the editor first, as the preview is made
 * from them.
 */
import { heightAt, openSurfacePage } from '../e2e/zz1/with-surface'
import { measure } from './runner'

/** Eleven columns and rows of measured points, of which the preview makes a grid of 100 × 100. */
const points = Array.from({ length: 121 }, (_, index) => {
  // Index 13 is column 2 in row 1, at x 70 and y 60. Ten gaps of 10 span the area's 100.
  const column = index % 11
  const row = Math.floor(index / 11)
  const head = { x: 50 + 10 * column, y: 50 + 10 * row }
  return { column, row, head, place: { ...head, z: heightAt(head.x, head.y) } }
})
const surface = { area: { x: 50, y: 50, width: 100, height: 100 }, points, smoothness: 5, tension: 3 }

const app = await openSurfacePage({ screen: 'pad' })
const { page } = app
try {
  await page.evaluate((given) => {
    const { info, app } = DE.deviceManager.machine!
    // The surface carries the serial code of the machine in use, which is known only inside the
    // page.
    app.editor.keepWithPage({ surfaces: { CURVE_PROCESS: { ...given, snCode: info.snCode } } })
  }, surface)
  await page.getByRole('button', { name: 'Preview', exact: true }).tap()
  const view = page.locator('.surface-wizard__picture')
  await page.locator('.surface-wizard').getByRole('button', { name: 'Show design', pressed: true }).waitFor()
  const box = (await view.boundingBox())!
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const scriptTime = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000
  }
  const FRAMES = 60
  // The button goes down here and stays down through the measure, so the moves are one long drag.
  await page.mouse.move(box.x + 100, box.y + 100)
  await page.mouse.down()
  await measure('surface of 100 × 100 points, a frame of turning it', 'ms', 8, async () => {
    const before = await scriptTime()
    for (let frame = 0; frame < FRAMES; frame++) {
      // Four pixels across and one down for each frame. Waiting for a frame after the move keeps
      // several moves from sharing one drawing.
      await page.mouse.move(box.x + 100 + 4 * frame, box.y + 100 + frame)
      await page.evaluate(() => new Promise(requestAnimationFrame))
    }
    return ((await scriptTime()) - before) / FRAMES
  })
  await page.mouse.up()
} finally {
  await app.close()
}
