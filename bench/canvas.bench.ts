/*
 * Times a canvas page in a browser while it loads, pans, zooms, drags and looks for the element
 * under the mouse. The page keeps its displays between calls, so the measures after the untimed
 * load of 5,000 depend on it.
 */
import { openModule } from '../e2e/canvas-page'
import { measure } from './runner'

const canvas = await openModule<typeof import('../e2e/pages/canvas')>('pages/canvas.ts')
try {
  await measure('2,000 displays put on the canvas', 'ms', 1000, () => canvas.call('loadMany', 2000))
  await canvas.call('loadMany', 5000)
  await measure('pan with 5,000 displays, script a frame', 'ms', 8, () => canvas.call('panCost'))
  await measure('find the element under the mouse among 5,000', 'ms', 16, () => canvas.call('hoverCost', false))
  await measure('zoom with 5,000 displays, script a frame', 'ms', 8, () => canvas.call('zoomCost'))
  await measure('drag one of 5,000 displays, script a frame', 'ms', 16, () => canvas.call('dragCost'))
} finally {
  await canvas.close()
}
