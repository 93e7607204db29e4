import type { App } from '../machine/app'

export interface BitmapRequest {
  bitmapMode?: string
  /** File of raw RGBA pixels. */
  extraPath: string
  notResize?: boolean
  oWidth: number
  oHeight: number
  destWidth: number
  destHeight: number
  output?: string
}

const THRESHOLD = 127

/** Turns exported pixels into the job's picture; the pixels never pass through the page. */
export async function resizeBitmap(kit: App['kit'], request: BitmapRequest): Promise<string> {
  const { bitmapMode = 'grayscale', extraPath, notResize, oWidth, oHeight, destWidth, destHeight, output } = request
  if (notResize && output) return kit.bitmap_BytesArrayToImg(output, extraPath, oWidth, oHeight)
  const alphaFile = `${extraPath}_alpha`
  let grey = await kit.bitmap_dataToGray(extraPath, alphaFile)
  grey = await kit.bitmap_resize(grey, oWidth, oHeight, destWidth, destHeight)
  const alpha = await kit.bitmap_resize(alphaFile, oWidth, oHeight, destWidth, destHeight)
  if (bitmapMode.toLowerCase() !== 'grayscale')
    grey = await kit.bitmap_calDataWithMode(bitmapMode, grey, destWidth, destHeight, THRESHOLD)
  return kit.bitmap_grayDataToImg(grey, destWidth, destHeight, alpha)
}
