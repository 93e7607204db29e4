import { readPixels } from '@/canvas/renderer'
import type { Rect } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { renderDisplayImageData } from '../../scene/export/render-image'
import { getBitmapMaxSize } from '../../scene/image/convert'
import type { CanvasParts } from '../parts'

/** A display's picture at so many pixels a unit, as far as the device can hold it. */
export function readDisplay(
  { app }: Pick<CanvasParts, 'app'>,
  display: Display,
  resolution = 1,
  padding = 0,
  region?: Rect,
) {
  return renderDisplayImageData((object, options) => readPixels(app.renderer, object, options), display, {
    scale: resolution,
    padding,
    region,
    maxSize: getBitmapMaxSize(),
  })
}
