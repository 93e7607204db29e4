import { PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { App, SavedPages } from '@lathmere/framework'
import type { Nl3Element } from '../catalogues'
import { BLACK_PEN, OFFICIAL_PENS, penValues, type PenOption } from './pens'
import { penStore } from './store'

const DRAWN: readonly string[] = [TYPE.BRUSH_PAINTING_LINE, TYPE.BRUSH_PAINTING_BLOCK]

/** A pen that the user has described anew, or on another phone, is as good as the old one. */
const isSame = (one: PenOption, other: Partial<PenOption> = {}) =>
  one.brushColor === other.brushColor &&
  one.brushWidth === other.brushWidth &&
  (one.office || one.brushType === other.brushType)

/** The values of elements that are drawn. */
function* drawnIn(pages: SavedPages): Generator<Nl3Element> {
  for (const { displays } of pages.values())
    for (const { processingType, data } of displays.values()) {
      const record = DRAWN.includes(processingType) && data[processingType]
      const values = record && record.parameter?.[record.materialType === 'official' ? 'official' : 'customize']
      if (values) yield values
    }
}

/** Elements of an opened project get the usual pen where their own is not to be had here, and the user is told. */
export async function replaceLostPens<Pages extends SavedPages>(pages: Pages, app: App): Promise<Pages> {
  const store = penStore(app)
  await store.read()
  const own = store.options.value
  let isLost = false
  for (const values of drawnIn(pages)) {
    const isAlike = (pen: PenOption) => isSame(pen, values.brushData)
    // An own pen that was edited since is still the same one.
    const pen = values.officeBrush
      ? OFFICIAL_PENS.find(isAlike)
      : (own.find(({ value }) => value === values.brush) ?? own.find(isAlike))
    isLost ||= !pen
    Object.assign(values, penValues(pen ?? BLACK_PEN))
  }
  const question = { title: 'device.nl2.pen_less', content: 'device.nl2.ensure_you_element' }
  if (isLost) void app.ask({ ...question, yes: 'device.nl2.go_to_set' })
  return pages
}
