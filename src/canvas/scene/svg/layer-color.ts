import { toColorNumber, toHexColor } from '../display/style'

/** Hooks that make layers of a drawing's colours; the application sets them. */
export const LayerColorConverter = {
  /** The layer colour for a colour found in a drawing. */
  convertToLayerColor: (color: string): string => color,
  /** Hears of every fill; imported shapes stay unfilled whatever it answers. */
  convertFillColor: (_fill: string): unknown => false,
  /** Layers are keyed by this text: one way of writing keeps them from being made twice. */
  convertToLayerColorHex: (color: string): string =>
    toHexColor(toColorNumber(LayerColorConverter.convertToLayerColor(toHexColor(toColorNumber(color))))),
}
