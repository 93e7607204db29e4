import { clusterColours } from '@/workers/algorithms/colour-clusters'
import { ditherPicture } from '@/workers/algorithms/dither'
import { groupOddEven } from '@/workers/algorithms/group-paths'
import { traceBitmap } from '@/workers/algorithms/trace'
import { traceDocument } from '@/workers/algorithms/trace-document'
import { measure, medianTime } from './runner'

const SIZE = 2000

// Rings all over the picture, each an outline and a hole.
const data = new Uint8ClampedArray(SIZE * SIZE * 4).fill(255)
for (let y = 0, p = 0; y < SIZE; y++)
  for (let x = 0; x < SIZE; x++, p += 4) {
    const distance = Math.hypot((x % 100) - 50, (y % 100) - 50)
    if (distance > 20 && distance < 40) data.fill(0, p, p + 3)
  }
const image = { data, width: SIZE, height: SIZE }
const bitmap = clusterColours(image, 180)['0,0,0']
const outlines = traceBitmap(bitmap, { turdsize: 80 }).map((d) => traceDocument(d, SIZE, SIZE))

await measure('a picture of 2000 x 2000 sorted by colours', 'ms', 500, () =>
  medianTime(() => clusterColours(image, 180)),
)
await measure('a picture of 2000 x 2000 traced', 'ms', 1000, () =>
  medianTime(() => traceBitmap(bitmap, { turdsize: 80 })),
)
await measure('800 outlines joined with their holes', 'ms', 200, () => medianTime(() => groupOddEven(outlines)))
await measure('a picture of 2000 x 2000 dithered', 'ms', 500, () =>
  medianTime(() => ditherPicture(new Uint8ClampedArray(SIZE * SIZE).fill(100), SIZE, 'Stucki')),
)
