import { computed } from 'vue'
import { uniq } from 'es-toolkit'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { services } from '@/app/services'
import { updateSelectedAttributes, type AttributeUpdate } from '@/canvas/core/actions/attributes'
import { DISPLAY_TYPE, type DisplayJSON } from '@/canvas/scene/display/types'
import { toUnicodeCharArray } from '@/canvas/scene/text/chars'
import type { FontAttributes, TextStyle } from '@/canvas/scene/text/types'
import { clampNumber } from '@/common/numbers'

export type FontFamily = Pick<FontAttributes, 'fontFamily' | 'fontSource'>

/** The styles that are numbers. */
export type Measure = 'fontSize' | 'letterSpacing' | 'leading'

export const LIMITS: Record<Measure, readonly [min: number, max: number]> = {
  fontSize: [1, 3000],
  letterSpacing: [-20, 100],
  leading: [-20, 100],
}

/** The names by which their use is counted. */
const TRACKED: Record<Measure, string> = { fontSize: 'fontSize', letterSpacing: 'wordSpace', leading: 'lineSpace' }

const selectedTexts = (): DisplayJSON[] => {
  const { records } = services.canvasStore.selection
  return records.every(({ type }) => type === DISPLAY_TYPE.TEXT) ? records : []
}

/** The different values that the selected texts have, in their order. */
export const valuesOf = <Key extends keyof TextStyle>(key: Key): TextStyle[Key][] =>
  uniq(selectedTexts().flatMap(({ style }) => (style ? [style[key]] : [])))

/** The one family that all selected texts share. */
export function sharedFamily(): FontFamily | undefined {
  const [fontFamily, other] = valuesOf('fontFamily')
  const [fontSource, otherSource] = valuesOf('fontSource')
  return fontFamily && !other && !otherSource ? { fontFamily, fontSource } : undefined
}

function applyStyle(
  style: Partial<TextStyle>,
  textsFixupAnchor: AttributeUpdate['textsFixupAnchor'] = 'selected',
): void {
  const update = { style: style as TextStyle, textsFixupAnchor }
  updateSelectedAttributes(services.canvasStore.pages.requireCanvas(), update)
}

export function alignTexts(align: TextStyle['align']): void {
  const texts = selectedTexts()
  if (!texts.length) return
  sensorsTrack('textPositionEdit', { elementId: 'alignment', type: `${align}Alignment` })
  // A straight text stays where it is; one on a curve would turn about another point.
  const curved = texts.filter(({ style }) => style?.curveY).map(({ id }) => id)
  applyStyle({ align }, curved)
}

export function changeMeasure(kind: Measure, value: number): void {
  if (!selectedTexts().length) return
  const [min, max] = LIMITS[kind]
  const allowed = clampNumber(value, { fractionDigits: 2, min, max })
  sensorsTrack('textEdit', { elementId: TRACKED[kind], type: allowed })
  applyStyle({ [kind]: allowed })
}

let lastChoice = 0

/** A new family takes over what it can of the style: bold texts stay bold. */
export async function changeFont(family: FontFamily, subfamily?: string): Promise<void> {
  const texts = selectedTexts()
  if (!texts.length) return
  const choice = ++lastChoice
  const { fonts } = services
  sensorsTrack('textEdit', {
    elementId: subfamily ? 'fontStyle' : 'font',
    type: subfamily ?? family.fontFamily,
  })
  const [old = ''] = valuesOf('fontSubfamily')
  const fontSubfamily = subfamily ?? fonts.adjustSubfamilyForFamilyChanges(family, old)
  const style = { ...family, fontSubfamily }
  await fonts.preloadTextWithText(
    texts.map(({ text = '' }) => text),
    style,
  )
  // Meanwhile another font or another element may have been chosen.
  const isSame = texts.every(({ id }, i) => selectedTexts()[i]?.id === id)
  if (choice !== lastChoice || !isSame) return
  applyStyle(style)
  if (fonts.isLineFont(style)) services.processingValues.stopFilling()
  else services.processingValues.followLetters()
}

/** Whether one text, or one group of texts, is selected that has letters to unite. */
export const canWeld = computed(() => {
  const texts = selectedTexts()
  const letters = texts.map(({ text = '' }) => text.replace(/\s/g, '')).join('')
  return services.canvasStore.selection.count === 1 && toUnicodeCharArray(letters).length > 1
})

export const hasOnlyTexts = computed(() => selectedTexts().length > 0)
