/*
 * Cuts displays to a region with a clipper that is handed in. On the way down the tree the
 * matrices are chained, so that outlines reach the clipper in the region's space, and what is left
 * is mapped back. Vector shapes are replaced by new paths, pictures keep their place and get a
 * cutout, and groups are changed in place. The set of areas is shared with the caller and grows
 * with the cuts.
 */
import {
  chainMatrices,
  combinePoints,
  invertMatrix,
  matrixOfTransform,
  PathData,
  pointsToPathString,
  type Matrix2D,
  type Point,
} from '@/geometry'
import type { Outline, Region } from '@/workers/algorithms/clip-outline'
import { BitmapDisplay } from '../../display/bitmap'
import type { Display } from '../../display/display'
import { DRAW_TOLERANCE } from '../../display/drawing'
import { GraphicsDisplay } from '../../display/graphics'
import { getMaskObject } from '../../display/mask'
import { replaceInParent } from '../../display/tree'
import { PathDisplay } from '../../display/path'
import { DISPLAY_TYPE } from '../../display/types'

export type Clipper = typeof import('@/workers/algorithms/clip-outline')

const contoursOf = (path: PathData, matrix: Matrix2D): Point[][] =>
  path.transform(matrix).getContours({ tolerance: DRAW_TOLERANCE }).map(combinePoints)

/** The outlines of all shapes of a display, in the space to which the matrix leads. */
export function collectOutlines(display: Display, around: Matrix2D): Outline[] {
  // The display's own matrix applies first, then that of its surroundings; children get the
  // product as theirs.
  const matrix = chainMatrices(matrixOfTransform(display), around)
  // Groups have no outline of their own, so the result is one flat list of their descendants'
  // outlines.
  if (!(display instanceof GraphicsDisplay)) return display.displays.flatMap((child) => collectOutlines(child, matrix))
  return [{ contours: contoursOf(display.toPathData(), matrix), fillRule: display.fillRule }]
}

/** A path in the place of another shape, with its looks. */
export function replaceShape({ layerColor, layerTag, originColor }: Display, dPath: string, matrix: Matrix2D) {
  const path = new PathDisplay({ layerColor, layerTag, originColor, dPath, fillRule: 'evenodd' })
  path.setFromMatrix(matrix)
  return path
}

/** Cuts displays to regions. Regions are in millimetres. */
export class RegionCutter {
  constructor(
    private readonly clipper: Clipper,
    /** The shapes that are cut as a whole; of others it is the line. */
    private readonly areas: WeakSet<Display>,
  ) {}

  /** Answers what is left; `around` leads from the display's surroundings to the region. */
  cut(display: Display, region: Region, around: Matrix2D): Display | undefined {
    if (display instanceof BitmapDisplay) return this.cutPicture(display, region, around)
    const matrix = chainMatrices(matrixOfTransform(display), around)
    if (display instanceof GraphicsDisplay) {
      const outline = { contours: contoursOf(display.toPathData(), matrix), fillRule: display.fillRule }
      const isArea = this.areas.has(display)
      // The answer has three cases: nothing if the shape can stay as it is, an empty list if none
      // of it is left, otherwise the remaining contours.
      const left = this.clipper.clipOutline(outline, region, isArea)
      if (!left) return display
      if (!left.length) return undefined
      // The points are in the region's space and already include the display's own matrix. The new
      // path therefore needs only the inverse of around to lie in the same parent at the same
      // place.
      const rest = replaceShape(display, pointsToPathString(left, { close: isArea }), invertMatrix(around))
      // The replacement is a new object and has to be entered too, or the next cut would treat it
      // as a line.
      if (isArea) this.areas.add(rest)
      return rest
    }
    for (const child of display.displays) {
      const left = this.cut(child, region, matrix)
      // The same object means that nothing has to be exchanged; undefined becomes an empty list,
      // which puts nothing in the child's place.
      if (left !== child) replaceInParent(child, left ?? [])
    }
    // A group is returned even if none of its children is left.
    return display
  }

  private cutPicture(picture: BitmapDisplay, region: Region, around: Matrix2D): BitmapDisplay | undefined {
    // Includes the picture's own matrix, since the outlines of mask and picture are in the
    // picture's space.
    const toRegion = chainMatrices(matrixOfTransform(picture), around)
    const mask = getMaskObject(picture)
    const [outline] = mask
      ? collectOutlines(mask, toRegion)
      : [{ contours: contoursOf(picture.toPathData(), toRegion), fillRule: 'nonzero' as const }]
    // A picture is cut as an area in each case, whether or not it is in the set.
    const left = this.clipper.clipOutline(outline, region, true)
    if (!left) return picture
    if (!left.length) return undefined
    // Goes back by the whole matrix, unlike a cut shape, because the cutout lies inside the
    // picture and the picture keeps its own transform.
    const dPath = new PathData().addString(pointsToPathString(left)).transform(invertMatrix(toRegion)).toString()
    picture.cutout.parseJSON(null)
    picture.cutout.parseJSON({ type: DISPLAY_TYPE.PATH, x: 0, y: 0, dPath, fillRule: 'evenodd' })
    return picture
  }
}
