/*
 * Times the geometry functions on generated shapes: reading path text, flattening curves, finding
 * tight bounds and filling an outline. A generator with a fixed start makes the same 20,000 curves
 * in each run, so results can be compared.
 */
import { getPathStringBounds, PathData, tessellateContours } from '@/geometry'
import { measure, medianTime } from './runner'

const CURVES = 20_000

// Curves of a few millimetres, as in a drawing full of letters; always the same ones.
let state = 1
const random = (size: number) => {
  state = (state * 1664525 + 1013904223) >>> 0
  return Math.round((state / 2 ** 32) * size * 1000) / 1000
}
const letters: string[] = []
for (let i = 0; i < CURVES / 10; i++) {
  const x = random(300)
  const y = random(300)
  // Ten relative curves with the same six numbers, each going on from the end of the last: 2,000
  // such contours make the 20,000 curves.
  letters.push(`M${x} ${y}` + `c${Array.from({ length: 6 }, () => random(4)).join(' ')}`.repeat(10) + 'z')
}
const d = letters.join('')
const path = new PathData().addString(d)

await measure('20,000 curves read from text', 'ms', 50, () => medianTime(() => new PathData().addString(d)))
await measure('20,000 curves flattened for the screen', 'ms', 120, () => medianTime(() => path.getPoints()))
await measure('20,000 curves flattened for a machine, 0.02 mm', 'ms', 40, () =>
  medianTime(() => path.getContours({ tolerance: 0.02 })),
)
await measure('tight bounds of 20,000 curves', 'ms', 20, () =>
  medianTime(() => getPathStringBounds(path, { isTight: true })),
)

const star: number[] = []
for (let i = 0; i < 10_000; i++) {
  const angle = (i / 10_000) * 2 * Math.PI
  // A circle with 20 waves, its radius running from 45 to 55. Point 125 lies on the first crest.
  const radius = 50 + 5 * Math.sin(angle * 20)
  star.push(radius * Math.cos(angle), radius * Math.sin(angle))
}
await measure('a shape of 10,000 points filled', 'ms', 60, () =>
  medianTime(() => tessellateContours({ contours: [star] })),
)
