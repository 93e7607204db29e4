/** Colours of a path's points while it is edited. */
export const EDIT_POINT_COLOR = { Point: 0x36ad6a, ControlPoint: 0x87cefa, Hollow: 0xffffff } as const

export const POINT_RADIUS = 3

/** Stacking order of lines and points while a path is edited. */
export const PEN_LAYER = { Line: 0, ControlPointLine: 1, ControlPoint: 2, Point: 3 } as const
