import type { RgbaImage } from './resize'

/** One byte a pixel: 1 for a pixel to trace. */
export interface TraceBitmap {
  w: number
  h: number
  size: number
  data: Int8Array
}

/** Whether two colours belong to one layer: none of their channels differs by more than the threshold. */
const isSimilar = (a: number[], b: number[], threshold: number) =>
  Math.abs(a[0] - b[0]) <= threshold && Math.abs(a[1] - b[1]) <= threshold && Math.abs(a[2] - b[2]) <= threshold

/** From this average difference on, merging colours hides what is to be seen. */
const MOST_HIDDEN = 30

/** The widest threshold at which a picture stays what it is: flat drawings bear more than photos. */
export function suggestThreshold({ data }: RgbaImage, [wide, narrow]: readonly [number, number]): number {
  const counts = new Map<number, number>()
  for (let p = 0; p < data.length; p += 4) {
    const colour = (data[p] << 16) | (data[p + 1] << 8) | data[p + 2]
    if (data[p + 3] && colour !== 0xffffff) counts.set(colour, (counts.get(colour) ?? 0) + 1)
  }
  const keys: number[][] = []
  let [hidden, all] = [0, 0]
  for (const [value, count] of [...counts].sort(([, a], [, b]) => b - a)) {
    const colour = [value >> 16, (value >> 8) & 255, value & 255]
    const key = keys.find((other) => isSimilar(colour, other, wide))
    if (key) hidden += count * Math.max(...colour.map((channel, i) => Math.abs(channel - key[i])))
    else keys.push(colour)
    all += count
  }
  return hidden > MOST_HIDDEN * all ? narrow : wide
}

/** A bitmap for each main colour, by "red,green,blue", the most frequent first. White and transparent pixels drop out. */
export function clusterColours({ data, width, height }: RgbaImage, threshold: number): Record<string, TraceBitmap> {
  const pixelsOf = new Map<number, number[]>()
  for (let i = 0, p = 0; p < data.length; i++, p += 4) {
    if (!data[p + 3] || (data[p] & data[p + 1] & data[p + 2]) === 255) continue
    const colour = (data[p] << 16) | (data[p + 1] << 8) | data[p + 2]
    const pixels = pixelsOf.get(colour)
    if (pixels) pixels.push(i)
    else pixelsOf.set(colour, [i])
  }
  const clusters: { colour: number[]; bitmap: TraceBitmap }[] = []
  for (const [value, pixels] of [...pixelsOf].sort(([, a], [, b]) => b.length - a.length)) {
    const colour = [value >> 16, (value >> 8) & 255, value & 255]
    let cluster = clusters.find((other) => isSimilar(colour, other.colour, threshold))
    if (!cluster) {
      const size = width * height
      cluster = { colour, bitmap: { w: width, h: height, size, data: new Int8Array(size) } }
      clusters.push(cluster)
    }
    for (const pixel of pixels) cluster.bitmap.data[pixel] = 1
  }
  return Object.fromEntries(clusters.map(({ colour, bitmap }) => [colour.join(','), bitmap]))
}
