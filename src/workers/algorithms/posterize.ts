import type { RgbaImage } from './resize'

/** Reduces each channel to six even steps, and transparency to all or nothing, so that like colours meet. */
export function posterizeImageData({ data, width, height }: RgbaImage): RgbaImage {
  const result = new Uint8ClampedArray(data.length)
  for (let i = 0; i < data.length; i++)
    result[i] = i % 4 === 3 ? (data[i] < 128 ? 0 : 255) : Math.min(Math.floor((data[i] * 6) / 255), 5) * 51
  return { data: result, width, height }
}
