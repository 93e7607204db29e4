import { updateDisplayObjectsAttributes } from '@/canvas/core/actions/attributes'
import { boundsToRectangle, createMatrix, getMatrixRelativeTo, type Rect } from '@/geometry'
import { readAsDataUrl } from '@/common/data-url'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { BitmapDisplay } from '@/canvas/scene/display/bitmap'
import { createAdjustments } from '@/canvas/scene/image/adjust'
import { createCanvas, getBitmapMaxSize } from '@/canvas/scene/image/convert'

export interface PictureCopy {
  canvas: HTMLCanvasElement
  /** The picture's place on the page, in millimetres. */
  box: Rect
}

/** Pixels: phones refuse larger canvases, and a turned picture needs more than an upright one. */
const LARGEST = 4096 * 4096

/** The picture as it looks on the page, turned and adjusted, with as many pixels as it has itself. */
export async function copyAsShown(page: DCanvas, picture: BitmapDisplay): Promise<PictureCopy> {
  await picture.loaded
  const source = picture.shownPicture
  if (!source) throw new Error('there is no picture to be edited')
  const matrix = getMatrixRelativeTo(picture, page.viewport)
  const box = boundsToRectangle(picture.getVisibleBounds(matrix))
  const { a, b, c, d, tx, ty } = matrix
  const { x, y } = picture.resourceScale
  const most = getBitmapMaxSize()
  const scale = Math.min(
    Math.max(x / Math.hypot(a, b), y / Math.hypot(c, d)),
    ...[most / box.width, most / box.height, Math.sqrt(LARGEST / (box.width * box.height))],
  )
  const canvas = createCanvas(box.width * scale, box.height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.scale(scale, scale)
  context.transform(a, b, c, d, tx - box.x, ty - box.y)
  context.drawImage(source, 0, 0, picture.originWidth, picture.originHeight)
  context.resetTransform()
  return { canvas, box }
}

/** Puts what is left of a copy in the place of its picture, as one step. It begins where the picture began. */
export async function replacePicture(
  page: DCanvas,
  picture: BitmapDisplay,
  edited: HTMLCanvasElement,
  { canvas, box }: PictureCopy,
): Promise<void> {
  const file = await new Promise<Blob | null>((resolve) => edited.toBlob(resolve))
  if (!file) throw new Error('the edited picture was not written')
  const change = {
    ...createAdjustments(),
    mask: null,
    base64: await readAsDataUrl(file),
    originWidth: edited.width,
    originHeight: edited.height,
    matrixByViewport: createMatrix(box.width / canvas.width, 0, 0, box.height / canvas.height, box.x, box.y),
  }
  // The copy lies upright, however its picture was turned.
  page.transformer.updateGroupBounds(0)
  updateDisplayObjectsAttributes(page, change, { displayObjectsQuery: [picture] })
  await picture.loaded
}
