export interface SelectedElement {
  id: string
  type: string
  isCompoundPath?: boolean
}

const VECTOR = ['device.element_container.vector', 'pen']
/** The message keys and the icons of elements, by their types. */
const NAMES: Record<string, string[]> = {
  RECT: ['device.element_container.rect', 'shapes'],
  CIRCLE: ['device.element_container.circle', 'shapes'],
  LINE: ['device.element_container.line', 'minus'],
  TEXT: ['device.element_container.text', 'text'],
  BITMAP: ['device.element_container.image', 'image'],
  PEN: VECTOR,
  PATH: VECTOR,
  POLYGON: VECTOR,
}

/** What the selection is called, by a message key. */
export function nameOfSelection(elements: readonly SelectedElement[]): { name: string; icon: string } | undefined {
  const [{ type, isCompoundPath } = { type: '' }] = elements
  const found = elements.length > 1 ? ['device.element_container.multi_obj', 'layers'] : NAMES[type]
  if (!found) return undefined
  const [name, icon] = found === VECTOR && isCompoundPath ? ['device.element_container.compound_path', 'unite'] : found
  return { name, icon }
}
