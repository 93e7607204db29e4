import { clusterColours, type TraceBitmap } from '../algorithms/colour-clusters'
import type { RgbaImage } from '../algorithms/resize'
import { traceBitmap } from '../algorithms/trace'
import { traceDocument } from '../algorithms/trace-document'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  imageDataToBitmap: (image: RgbaImage, threshold: number) => clusterColours(image, threshold),
  findPath: (bitmap: TraceBitmap, _threshold: number, turdsize: number, alphamax: number) =>
    traceBitmap(bitmap, { turdsize, alphamax }).map((d) => traceDocument(d, bitmap.w, bitmap.h)),
})
