import { getMatrixRelativeTo, relativeMatrix } from '@/geometry'
import type { CanvasParts } from '../../core/parts'
import type { BitmapDisplay } from '../../scene/display/bitmap'
import type { Display } from '../../scene/display/display'
import { getMaskObject } from '../../scene/display/mask'
import { isGroupTag, type DisplayJSON } from '../../scene/display/types'

/** Group and order of a shape on the page before it became a mask. */
export type ShapePlace = Pick<Display, 'groupTag' | 'zOrder'>

/** The shape leaves the page: from now on it shows only what lies within it of the picture. */
export function embedMask(canvas: CanvasParts, picture: BitmapDisplay, shape: Display): void {
  setMask(picture, shape, getMatrixRelativeTo(picture, canvas.viewport), getMatrixRelativeTo(shape, canvas.viewport))
  canvas.page.remove([shape])
}

/** The picture gets a mask like the shape, whose place and the picture's own are given. */
export function setMask(
  picture: BitmapDisplay,
  shape: Display,
  pictureMatrix = getMatrixRelativeTo(picture, picture.parent!),
  shapeMatrix = getMatrixRelativeTo(shape, shape.parent!),
): void {
  picture.cutout.parseJSON(shape.toJSON(shape.parent!))
  getMaskObject(picture)?.setFromMatrix(relativeMatrix(shapeMatrix, pictureMatrix))
  picture.cutout.forget()
}

/** The picture is whole again, and the shape lies on the page where the mask was. */
export function releaseMask(canvas: CanvasParts, picture: BitmapDisplay, place?: ShapePlace | null): Display[] {
  const mask = getMaskObject(picture)
  if (!mask) return []
  const { groupTag, zOrder } = picture
  const own = place ?? { groupTag: isGroupTag(groupTag) ? groupTag : '', zOrder }
  const isTaken = canvas.elements.find({ ids: [mask.id] }).length > 0
  const record = { ...mask.toJSON(canvas.viewport), ...own } as DisplayJSON
  const matrix = getMatrixRelativeTo(mask, canvas.viewport)
  picture.cutout.parseJSON(null)
  const shapes = canvas.page.addRecords([record], {
    newIds: isTaken,
    renewGroups: false,
    container: undefined,
    ignoreUpdateZOrder: true,
  })
  for (const shape of shapes)
    shape.setFromMatrix(relativeMatrix(matrix, getMatrixRelativeTo(shape.parent!, canvas.viewport)))
  canvas.page.renumber()
  canvas.page.refresh(shapes)
  return shapes
}
