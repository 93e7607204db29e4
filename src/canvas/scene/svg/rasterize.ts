import { loadImg } from '../image/load'

async function svgToImage(svg: string | Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(typeof svg === 'string' ? new Blob([svg], { type: 'image/svg+xml' }) : svg)
  try {
    return await loadImg(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** The drawing on a canvas; what lies beyond the maximum is cut off. */
export async function renderSvgToCanvas(
  svg: string | Blob,
  maxWidth: number,
  maxHeight: number,
  scale = 1,
): Promise<HTMLCanvasElement> {
  const image = await svgToImage(svg)
  const width = image.width * scale
  const height = image.height * scale
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(maxWidth, width)
  canvas.height = Math.min(maxHeight, height)
  canvas.getContext('2d')?.drawImage(image, 0, 0, width, height)
  return canvas
}
