import { LAYER_COLOR_NAMES } from '@/canvas/core/constants'
import { LayerColorConverter } from '@/canvas/scene/svg/layer-color'

/** Layers are keyed by their colours; elements without one lie on the first. */
export const DEFAULT_LAYER_COLOR = '#000000'
export const DEFAULT_LAYER_COLOR_LIST: readonly string[] = Object.keys(LAYER_COLOR_NAMES)

const channels = (color: string) => [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16))

/** The palette's colour that looks most like another. */
export function nearestLayerColor(color: string): string {
  const wanted = channels(color)
  const distance = (candidate: string) => Math.hypot(...channels(candidate).map((value, i) => value - wanted[i]))
  return DEFAULT_LAYER_COLOR_LIST.reduce((best, each) => (distance(each) < distance(best) ? each : best))
}

LayerColorConverter.converToLayerColor = nearestLayerColor
