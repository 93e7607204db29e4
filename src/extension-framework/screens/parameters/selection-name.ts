export interface SelectedElement {
  id: string
  type: string
  isCompoundPath?: boolean
}

const VECTOR = ['vector', 'pen']
const NAMES: Record<string, string[]> = {
  RECT: ['rect', 'shapes'],
  CIRCLE: ['circle', 'shapes'],
  LINE: ['line', 'minus'],
  TEXT: ['text', 'text'],
  BITMAP: ['image', 'image'],
  PEN: VECTOR,
  PATH: VECTOR,
  POLYGON: VECTOR,
}

/** What the selection is called, by a message key. */
export function nameOfSelection(elements: readonly SelectedElement[]): { name: string; icon: string } | undefined {
  const [{ type, isCompoundPath } = { type: '' }] = elements
  const found = elements.length > 1 ? ['multi_obj', 'layers'] : NAMES[type]
  if (!found) return undefined
  const [name, icon] = found === VECTOR && isCompoundPath ? ['compound_path', 'unite'] : found
  return { name: `device.element_container.${name}`, icon }
}
