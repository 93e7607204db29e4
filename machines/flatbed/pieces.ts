import { type Outline, roundedBox } from '../cameras/pieces'

/** A cylinder lies along X; here is its highest line. */
export const CYLINDER_TOP = 120

/** Outlines of the pieces that can be laid in. A sheet covers the whole bed. */
export const PIECES: Record<string, Outline[]> = {
  tags: [roundedBox(60, 45, 90, 55, 8), roundedBox(230, 70, 70, 70, 35), roundedBox(110, 170, 60, 60, 0)],
  cylinder: [roundedBox(70, CYLINDER_TOP - 25, 240, 50, 3)],
  sheet: [],
}
