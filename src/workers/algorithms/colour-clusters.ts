import type { RgbaImage } from './resize'

/** Places of the pixels of one colour: a photo has too many colours for a whole picture of each. */
export interface TraceBitmap {
  w: number
  h: number
  pixels: Uint32Array
}

/** Whether two colours belong to one layer: none of their channels differs by more than the threshold. */
const isSimilar = (a: number[], b: number[], threshold: number) =>
  Math.abs(a[0] - b[0]) <= threshold && Math.abs(a[1] - b[1]) <= threshold && Math.abs(a[2] - b[2]) <= threshold

const WHITE = 0xffffff

/** The average difference from which on merged colours hide what is to be seen. */
const MOST_HIDDEN = 30

const channelsOf = (colour: number) => [colour >> 16, (colour >> 8) & 255, colour & 255]

const colourAt = (data: Uint8ClampedArray, p: number) => (data[p] << 16) | (data[p + 1] << 8) | data[p + 2]

/**
 * The colours of a picture, the most frequent first, and how many pixels each has. White and transparent ones drop out.
 */
function countColours(data: Uint8ClampedArray): [colour: number, count: number][] {
  const counts = new Map<number, number>()
  for (let p = 0; p < data.length; p += 4) {
    const colour = colourAt(data, p)
    if (data[p + 3] && colour !== WHITE) counts.set(colour, (counts.get(colour) ?? 0) + 1)
  }
  return [...counts].sort(([, a], [, b]) => b - a)
}

/** The widest threshold at which a picture stays what it is: flat drawings bear more than photos. */
export function suggestThreshold({ data }: RgbaImage, [wide, narrow]: readonly [number, number]): number {
  const keys: number[][] = []
  let hidden = 0
  let all = 0
  for (const [value, count] of countColours(data)) {
    const colour = channelsOf(value)
    const key = keys.find((other) => isSimilar(colour, other, wide))
    if (key) hidden += count * Math.max(...colour.map((channel, i) => Math.abs(channel - key[i])))
    else keys.push(colour)
    all += count
  }
  return hidden > MOST_HIDDEN * all ? narrow : wide
}

interface Cluster {
  key: number[]
  size: number
  pixels: Uint32Array
}

/** The pixels of each main colour, by "red,green,blue", the most frequent first. */
export function clusterColours({ data, width, height }: RgbaImage, threshold: number): Record<string, TraceBitmap> {
  const clusters: Cluster[] = []
  const clusterOf = new Map<number, Cluster>()
  for (const [value, count] of countColours(data)) {
    const colour = channelsOf(value)
    let cluster = clusters.find(({ key }) => isSimilar(colour, key, threshold))
    if (!cluster) clusters.push((cluster = { key: colour, size: 0, pixels: new Uint32Array() }))
    cluster.size += count
    clusterOf.set(value, cluster)
  }
  for (const cluster of clusters) cluster.pixels = new Uint32Array(cluster.size)
  for (let i = data.length / 4 - 1; i >= 0; i--) {
    const cluster = data[4 * i + 3] ? clusterOf.get(colourAt(data, 4 * i)) : undefined
    if (cluster) cluster.pixels[--cluster.size] = i
  }
  return Object.fromEntries(clusters.map(({ key, pixels }) => [key.join(','), { w: width, h: height, pixels }]))
}
