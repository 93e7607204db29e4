/**
 * Mark that a machine shows on the canvas besides the design. Places are in millimetres of the work area, paths are SVG
 * path texts; where a path overlaps itself there is a hole.
 */
export type CanvasMark = ShapeMark | SignMark | AxisMark

export interface ShapeMark {
  readonly kind: 'shape'
  readonly path: string
  readonly color: number
  readonly alpha?: number
  /** A thin line only. */
  readonly isOutline?: boolean
  /** Behind the design. */
  readonly isBelow?: boolean
  /** Designs that are moved fall into line with it. */
  readonly isGuide?: boolean
}

/** A sign in a box of 24 pixels, which keeps its size on the screen. */
export interface Sign {
  readonly path: string
  readonly color: number
  readonly lineColor?: number
  readonly alpha?: number
  /** Pixels. */
  readonly size?: number
}

export interface SignMark extends Sign {
  readonly kind: 'sign'
  readonly x: number
  readonly y: number
  /** Whether its place stands below it, in the user's unit. */
  readonly tellsPlace?: boolean
  /** Designs that are moved fall into line with its middle. */
  readonly isGuide?: boolean
}

/** A line across the whole screen: under it lies the middle of a round object that is turned. */
export interface AxisMark {
  readonly kind: 'axis'
  /** Whether the line lies across and moves up and down. */
  readonly isFlat?: boolean
  readonly position: number
  /** The range in which the user can drag the line; without one it is fixed. */
  readonly range?: { readonly min: number; readonly max: number }
  /** Opacity of the shade over the part of the work area that lies before it. */
  readonly shade?: number
  readonly signs?: readonly AxisSign[]
}

/** A sign at so many millimetres along the line, and so many pixels from there. */
export interface AxisSign extends Sign {
  readonly along: number
  readonly gap?: number
  readonly aside?: number
}
