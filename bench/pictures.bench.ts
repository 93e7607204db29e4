/*
 * Times slider moves on pictures in a worker page. `start` sets the picture for the calls after
 * it, so they have to stay in this order.
 */
import { openWorkerModule } from '../e2e/worker-page'
import { measure } from './runner'

const canvas = await openWorkerModule<typeof import('../e2e/pages/pictures')>('pages/pictures.ts')
/**
 * Of seven values the fourth in order. Sorts the given list in place.
 */
const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]
const moves = (name: string, from: number) => Array.from({ length: 7 }, (_, i) => ({ [name]: from + i }))
try {
  await canvas.call('start', 2000, 2000)
  const light = await canvas.call('timeSlider', moves('brightness', 5))
  await measure('a move of the brightness of a 2000 x 2000 photo', 'ms', 16, () => middle(light.moves))
  // Puts the brightness back to 0, so that the sharpness is timed without it.
  await canvas.call('change', { brightness: 0 })
  const sharp = await canvas.call('timeSlider', moves('sharpness', 80))
  await measure('a move of its sharpness', 'ms', 80, () => middle(sharp.moves))
  await canvas.call('start', 4096, 4096)
  const { whole } = await canvas.call('timeSlider', moves('contrast', 5))
  await measure('contrast in all pixels of a 4096 x 4096 picture', 'ms', 250, () => whole)
} finally {
  await canvas.close()
}
