import { newId } from '@/common'
import type { FillRule, Matrix2D, Point } from '@/geometry'
import type { FontData, TextStyle } from '../text/types'

export const DISPLAY_TYPE = {
  CIRCLE: 'CIRCLE',
  RECT: 'RECT',
  TEXT: 'TEXT',
  PATH: 'PATH',
  LINE: 'LINE',
  PEN: 'PEN',
  BITMAP: 'BITMAP',
  POLYGON: 'POLYGON',
  // Points of the path editor, never stored.
  ANCHOR_POINT: 'ANCHOR_POINT',
  CONTROL_POINT: 'CONTROL_POINT',
} as const

export type DisplayType = (typeof DISPLAY_TYPE)[keyof typeof DISPLAY_TYPE]

export const DISPLAY_EVENT = {
  /** A record was applied; it comes with the event. */
  ATTRS_CHANGED: 'ATTRS_CHANGED',
} as const

/** The events while a shape is drawn with the pointer; each comes with the display. */
export const DRAW_EVENT = {
  DRAW_BEGIN: 'DRAW_BEGIN',
  DRAW_DONE: 'DRAW_DONE',
  DRAW_UPDATE: 'DRAW_UPDATE',
} as const

/** Place of a display, seen from the container for which its record was written. */
interface PlacementJSON {
  /** The corner of the local bounds when written, the position when read. */
  x: number
  y: number
  /** Degrees. */
  angle: number
  scale: Point
  /** Radians. */
  skew: Point
  pivot: Point
  localSkew: Point
  /** The display's origin. */
  offsetX: number
  offsetY: number
}

export interface BitmapAttributes {
  /** A data address; empty unless textures were asked for. */
  base64: string
  originWidth: number
  originHeight: number
  filterList: string[]
  grayValue: [number, number]
  sharpness: number
  brightness: number
  contrast: number
  saturation: number
  colorInverted: boolean
  filterAttrsMap: Record<string, Record<string, unknown>>
  /** Placed in the bitmap's own space. */
  mask: DisplayJSON | null
}

interface TextAttributes {
  text: string
  resolution: number
  style: TextStyle
  fontData: FontData | null
  /** One path a glyph. */
  charJSONs: DisplayJSON[]
}

/** The stored form of a display. Below the common fields stand those that only some types have. */
export interface DisplayJSON extends PlacementJSON, Partial<BitmapAttributes>, Partial<TextAttributes> {
  id: string
  name?: string
  type: DisplayType
  lockRatio: boolean
  isClosePath: boolean
  zOrder: number
  sourceId?: string
  /** Id of the first element of a design that was filled onto many pieces; all copies have it. */
  motifId?: string
  groupTag: string
  layerTag?: string
  /** "#rrggbb". */
  layerColor?: string
  /** Visibility: the display's own choice, its group's and its layer's together. */
  visible: boolean
  /** The colour in the file that the display came from. */
  originColor: string
  enableTransform: boolean
  visibleState: boolean
  lockState: boolean
  resourceOrigin?: string
  width?: number
  height?: number
  isFill?: boolean
  lineColor?: number
  fillColor?: number

  // Rectangles
  radius?: number
  maxRadius?: number
  // Lines
  endPoint?: Point
  /** A polygon's flat list, or a pen's anchors. */
  points?: number[] | Point[]
  /** The handles of a pen's anchors by their number: arriving and leaving. */
  controlPoints?: Record<number, Point[]>
  // Paths
  dPath?: string
  fillRule?: FillRule
  graphicX?: number
  graphicY?: number
  isCompoundPath?: boolean
}

/** A change to a display: what is missing stays as it is. */
export interface DisplayAttributes extends Partial<DisplayJSON> {
  enableFill?: boolean
  hoverColor?: number
  /** The wanted place, as a matrix in the viewport's space. */
  matrixByViewport?: Matrix2D
}

export interface DisplayJSONOptions {
  /** Writes the pictures of bitmaps too. */
  texture?: boolean
}

/** An SVG element in the making. */
export interface SVGData {
  tag: string
  attrs: Record<string, string | number | undefined>
  children?: SVGData[]
}

const GROUP_PREFIX = 'g-'

/** The displays of a group share a tag; one of its own keeps a tag without the prefix. */
export const newGroupTag = (): string => GROUP_PREFIX + newId()

export const isGroupTag = (tag: string | undefined): boolean => tag?.startsWith(GROUP_PREFIX) ?? false
