import { LAYER_COLOR_NAMES } from '@/canvas/core/constants'
import { translate } from '@/kit'
import type { LayerTreeNode } from '@/project/canvas-manager/layer-list'

/** Colours by the placeholders that layers are named with. */
const COLOR_NAMES: Readonly<Record<string, string | undefined>> = {
  '{Red}': 'device.color.red',
  '{Orange}': 'device.color.orange',
  '{Yellow}': 'device.color.yellow',
  '{Green}': 'device.color.green',
  '{Cyan}': 'device.color.cyan',
  '{Blue}': 'device.color.blue',
  '{Purple}': 'device.color.purple',
  '{Black}': 'device.color.black',
}

/** A colour of the palette in the user's language. */
export function colorName(color: string): string {
  const name = COLOR_NAMES[LAYER_COLOR_NAMES[color]]
  return name ? translate(name) : color
}

/** Names that nobody gave are placeholders, so that they follow the language. */
export const layerLabel = ({ key, label }: LayerTreeNode): string =>
  label.replace('{layer}', () => translate('editor.layer.layer')).replace(LAYER_COLOR_NAMES[key], () => colorName(key))
