import { Color } from 'pixi.js'

export interface LineStyle {
  width: number
  /** 0 draws inside the shape, 1 outside; 0.5 unless given. */
  alignment?: number
  /** Whether the line is one pixel wide at any zoom. */
  native?: boolean
  color?: number
  alpha?: number
  /** Lengths of dashes and gaps in turn. */
  dashArray?: readonly number[]
  dashOffset?: number
}

/** Line style of outlines; an application may give it a colour. */
export const DEFAULT_ELEMENT_LINE_STYLE: LineStyle = { width: 1, alignment: 0, native: true }

export interface DisplayConfig {
  lineColor?: number
  fillColor?: number
  hoverColor: number
  enableFill: boolean
  visible: boolean
  layerData?: unknown
}

export const DEFAULT_DISPLAY_CONFIG: Readonly<DisplayConfig> = { hoverColor: 0x04fffd, enableFill: true, visible: true }

const HEX_COLOR = /^#[\da-f]{6}$/i

/** Black for what is no colour, such as "none" or a reference to a gradient. */
export function toColorNumber(color: string): number {
  // Layers have these, and there may be thousands of elements.
  if (HEX_COLOR.test(color)) return Number.parseInt(color.slice(1), 16)
  try {
    return new Color(color).toNumber()
  } catch {
    return 0
  }
}

/** A colour as layers are keyed: "#rrggbb". */
export const toHexColor = (color: number): string => `#${color.toString(16).padStart(6, '0')}`
