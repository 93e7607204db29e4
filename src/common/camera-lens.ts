/** Lens of a camera over the bed. It sees farther out what lies higher, and so nearer to it. */
export interface CameraLens {
  /** Bends the view: a way of x mm is seen as x × constant ÷ (constant + distance). */
  constant: number
  /** Height of the lens over a plate of 3 mm, on which the machines' grids are measured. */
  height: number
  /** Pixels of the photo for one millimetre of that view. */
  pixels: number
}

export const BED_LENS: CameraLens = { constant: 60, height: 170, pixels: 40 }
/** The camera that rides with the head sees less of the bed, and that larger. */
export const CLOSE_UP_LENS: CameraLens = { ...BED_LENS, pixels: 70 }

/** Grid file that machines hand out with their cameras. */
export interface GridFile {
  /** Size of the photos. */
  image_src_w?: number
  image_src_h?: number
  /** Column and row under the lens. */
  cx?: number
  cy?: number
  /** Nodes of a grid of 10 mm as the camera sees them, row by row (pixels of the photo). */
  points: { x: number; y: number }[][]
}
