/** The two marks that point to materials of one's own, each until it was seen. */
const HINTS = { isNew: 'isCustomMaterialNewTips', canAdd: 'isCustomMaterialAddTips' }

type MaterialHint = keyof typeof HINTS

export const isHintPending = (hint: MaterialHint) => localStorage.getItem(HINTS[hint]) !== 'true'

export const endHint = (hint: MaterialHint) => localStorage.setItem(HINTS[hint], 'true')
