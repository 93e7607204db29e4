/*
 * Opens the preview of a program with four million pixel moves, and measures how long opening
 * takes and how much script a frame of playing needs. The program text is built before the page
 * opens, so that isn't counted.
 */
import { openPreview } from '../e2e/preview-page'
import { measure } from './runner'

/** A photo of 2,000 × 2,000 pixels, each with a power of its own. */
const rows = Array.from({ length: 2000 }, (_, row) => {
  // In row 3 the pixel at index 400 becomes `G1 X40.1 S200`, since 1200 leaves 200.
  const pixels = Array.from({ length: 2000 }, (_, index) => `G1 X${(index + 1) / 10} S${(row * index) % 1000}`)
  return `G0 X0 Y${row / 10}\n${pixels.join('\n')}`
})

const program = ['# blockConfig={"isVector":false,"power":[0,1000],"density":10}', ...rows].join('\n')
const app = await openPreview({ 'gcode.txt': program })
const { page } = app
const frames = (count: number) =>
  page.evaluate(async (wanted) => {
    for (let index = 0; index < wanted; index++) await new Promise(requestAnimationFrame)
  }, count)
try {
  await measure('photo of 2,000 × 2,000 pixels, opening its preview', 'ms', 3000, async () => {
    // Starts from the page's own `navigated` entry, or from 0, the start of the page's clock, if
    // there is none.
    const { startTime } = await page.evaluate(() => performance.getEntriesByName('navigated')[0] ?? { startTime: 0 })
    await page.getByRole('button', { name: 'Show all' }).waitFor()
    return (await page.evaluate(() => performance.now())) - startTime
  })
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const scriptTime = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    // A running total in seconds, so callers take the difference of two readings.
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000
  }
  await page.getByRole('button', { name: 'Play' }).tap()
  // Skips the first frames, in which playing gets going.
  await frames(10)
  await measure('photo of 2,000 × 2,000 pixels, a frame of playing', 'ms', 4, async () => {
    const before = await scriptTime()
    await frames(60)
    return ((await scriptTime()) - before) / 60
  })
} finally {
  await app.close()
}
