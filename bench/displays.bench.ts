/*
 * Has a browser page measure displays and prints the numbers it gives back. The work happens in
 * the calls of `measureDisplays`; the measures below them just pick fields from the two results,
 * for 2,000 and 5,000 displays.
 */
import { openModule } from '../e2e/canvas-page'
import { measure } from './runner'

const canvas = await openModule<typeof import('../e2e/pages/many-displays')>('pages/many-displays.ts')
try {
  // The first run compiles the code and the shaders.
  await canvas.call('measureDisplays', 200)
  const two = await canvas.call('measureDisplays', 2000)
  const five = await canvas.call('measureDisplays', 5000)
  await measure('2,000 displays made and shown', 'ms', 1000, () => two.load)
  await measure('the outlines of 2,000 displays for a job', 'ms', 100, () => two.outlines)
  await measure('a frame of panning with 5,000 displays', 'ms', 8, () => five.pan)
  await measure('a frame of zooming with 5,000 displays', 'ms', 8, () => five.zoom)
  await measure('a frame of dragging one of 5,000 displays', 'ms', 16, () => five.drag)
} finally {
  await canvas.close()
}
