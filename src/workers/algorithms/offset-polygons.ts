import { ClipType, Clipper, EndType, FillRule, JoinType, type PathsD } from 'clipper2-ts'
import { combinePoints, pointDistance, type Point } from '@/geometry/points'
import { PathData } from '@/geometry/path/path-data'
import { pointsToPathString } from '@/geometry/path/path-string'

const DIGITS = 4
const CHORD_ERROR = 0.01

const OPERATIONS: Record<string, ClipType> = {
  union: ClipType.Union,
  difference: ClipType.Difference,
  intersection: ClipType.Intersection,
  xor: ClipType.Xor,
}

export interface OffsetOptions {
  offset: number
  /** Coordinates are multiplied by this first; the result keeps that scale. */
  pointScale?: number
  /** Length of one step of the scaled coordinates, in the unit of the offset. */
  offsetScale?: number
  /** Says that lines end round; without it contours are closed. */
  endType?: string
}

/** Grows (or shrinks) contours with round corners. */
export function offsetContours(contours: Point[][], options: OffsetOptions): Point[][] {
  const { offset, offsetScale = 1, pointScale = 1, endType } = options
  const scaled = contours.map((points) => points.map(({ x, y }) => ({ x: x * pointScale, y: y * pointScale })))
  const end = endType ? EndType.Round : EndType.Polygon
  const source = endType ? scaled : Clipper.unionD(scaled, FillRule.EvenOdd)
  const delta = offset / offsetScale
  return Clipper.inflatePathsD(source, delta, JoinType.Round, end, 2, DIGITS, CHORD_ERROR * Math.max(pointScale, 1))
}

/** Combines shapes of one or more contours each, in their order. */
export function clipShapes(operation: string, shapes: Point[][][]): Point[][] {
  const type = OPERATIONS[operation]
  if (type === undefined || !shapes.length) return []
  const [first, ...others] = shapes.map((contours) => Clipper.unionD(contours as PathsD, FillRule.EvenOdd))
  return others.reduce((result, shape) => Clipper.booleanOpD(type, result, shape, FillRule.NonZero, DIGITS), first)
}

interface Shape {
  contours: Point[][]
  isEvenOdd?: boolean
}

/** The area that several shapes cover together: outlines turn one way, holes the other. */
export function coveredArea(shapes: readonly Shape[]): Point[][] {
  const areas = shapes.flatMap(({ contours, isEvenOdd }) =>
    Clipper.unionD(contours, [], isEvenOdd ? FillRule.EvenOdd : FillRule.NonZero, DIGITS),
  )
  return shapes.length > 1 ? Clipper.unionD(areas, [], FillRule.NonZero, DIGITS) : areas
}

export const isHole = (points: Point[]): boolean => Clipper.areaD(points) < 0

export const contourArea = (points: Point[]): number => Math.abs(Clipper.areaD(points))

export const contoursToPath = (contours: Point[][]): string =>
  contours.length ? pointsToPathString(contours, { digits: DIGITS }) : ''

const contoursOf = (d: string): Point[][] =>
  new PathData().addString(d).getContours({ tolerance: CHORD_ERROR }).map(combinePoints)

/** The outer outline of all shapes of a path, grown by an offset; holes are filled. */
export function outlineOf(d: string, offset: number): string {
  const shapes = Clipper.unionD(contoursOf(d), FillRule.NonZero)
  const grown = offset ? offsetContours(shapes, { offset }) : shapes
  return contoursToPath(
    Clipper.unionD(
      grown.filter((points) => Clipper.areaD(points) > 0),
      FillRule.NonZero,
    ),
  )
}

/** A path's shapes grown by an offset, holes shrunk with them. Open lines stay; empty when nothing is left. */
export function dilatePath(d: string, offset: number): string {
  const contours = contoursOf(d)
  const isClosed = (points: Point[]) => pointDistance(points[0], points[points.length - 1]) < CHORD_ERROR
  const open = contours.filter((points) => !isClosed(points))
  const lines = open.length ? pointsToPathString(open, { digits: DIGITS, close: false }) : ''
  return contoursToPath(offsetContours(contours.filter(isClosed), { offset })) + lines
}

export function unitePaths(paths: string[]): string {
  return contoursToPath(Clipper.unionD(paths.flatMap(contoursOf), FillRule.NonZero))
}
