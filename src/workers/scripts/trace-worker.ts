/*
 * Serves the steps of tracing a picture as separate pool tasks: suggest a threshold, split the
 * image into bitmaps by colour, then trace one bitmap into documents.
 */
import { clusterColours, suggestThreshold, type TraceBitmap } from '../algorithms/colour-clusters'
import { posterizeImageData } from '../algorithms/posterize'
import type { RgbaImage } from '../algorithms/resize'
import { traceBitmap } from '../algorithms/trace'
import { traceDocument } from '../algorithms/trace-document'
import { HandedOver } from '../framework/messages'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  // Both this and `imageDataToBitmap` posterize first, so the threshold is suggested for the same
  // colours that are clustered later.
  suggestThreshold: (image: RgbaImage, thresholds: [number, number]) =>
    suggestThreshold(posterizeImageData(image), thresholds),
  imageDataToBitmap(image: RgbaImage, threshold: number) {
    const bitmaps = clusterColours(posterizeImageData(image), threshold)
    // The pixel buffers move to the page without copying. Each bitmap needs a buffer of its own,
    // because a transfer list with duplicates is refused.
    return new HandedOver(
      bitmaps,
      Object.values(bitmaps).map(({ pixels }) => pixels.buffer),
    )
  },
  // The unused `_threshold` holds its place, since `params` are passed by position.
  findPath: (bitmap: TraceBitmap, _threshold: number, turdsize: number, alphamax: number) =>
    traceBitmap(bitmap, { turdsize, alphamax }).map((d) => traceDocument(d, bitmap.w, bitmap.h)),
})
