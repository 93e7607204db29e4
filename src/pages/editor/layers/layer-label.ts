import { LAYER_COLOR_NAMES } from '@/canvas/core/constants'
import { translate } from '@/kit'
import type { LayerTreeNode } from '@/project/canvas-manager/layer-list'

/** A colour of the palette in the user's language. */
export function colorName(color: string): string {
  const placeholder = LAYER_COLOR_NAMES[color]
  return placeholder ? translate(`device.color.${placeholder.slice(1, -1).toLowerCase()}`) : color
}

/** Names that nobody gave are placeholders, so that they follow the language. */
export const layerLabel = ({ key, label }: LayerTreeNode): string =>
  label.replace('{layer}', () => translate('editor.layer.layer')).replace(LAYER_COLOR_NAMES[key], () => colorName(key))
