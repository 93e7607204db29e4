import { reportFault } from '@/common/faults'
import type { KitPath, PathKit } from '@/geometry/path/path-kit'
import { PathData } from '@/geometry/path/path-data'

type BooleanOperation = 'union' | 'difference' | 'intersection' | 'xor'

/** Nine numbers of a 3 × 3 matrix, row by row. */
type MatrixRows = number[]
type PathInfo = [d: string, matrix: MatrixRows | undefined | null, fillRule: string]

/** A boolean operation on paths that keeps their curves. */
export interface PathOpData {
  op: BooleanOperation
  pathInfos: PathInfo[]
  /** Applied to the result. */
  matrix?: MatrixRows
}

export interface BooleanResult {
  dPath: string
  fillRule: 'nonzero' | 'evenodd'
}

const OPERATIONS = {
  union: 'UNION',
  difference: 'DIFFERENCE',
  intersection: 'INTERSECT',
  xor: 'XOR',
} as const

/** Combines the paths in their order; null when there is nothing to combine. */
export function booleanPaths(kit: PathKit, { op, pathInfos, matrix }: PathOpData): BooleanResult | null {
  if (!Object.hasOwn(OPERATIONS, op)) return null
  const paths = pathInfos.map((info) => buildPath(kit, info)).filter((path) => path !== null)
  try {
    const [first, ...others] = paths
    if (!first) return null
    // What is taken away is taken away as a whole.
    if (op !== 'difference') combinePaths(kit, op, paths)
    else if (others.length) joinPath(kit, op, first, combinePaths(kit, 'union', others))
    if (matrix) first.transform(...matrix)
    return { dPath: first.toSVGString(), fillRule: first.getFillTypeString() === 'evenodd' ? 'evenodd' : 'nonzero' }
  } finally {
    for (const path of paths) path.delete()
  }
}

/** Puts the result into the first path. Halves first: one path that grew with each of many would be slow to combine. */
function combinePaths(kit: PathKit, op: BooleanOperation, paths: KitPath[]): KitPath {
  if (paths.length > 1) {
    const middle = paths.length >> 1
    joinPath(kit, op, combinePaths(kit, op, paths.slice(0, middle)), combinePaths(kit, op, paths.slice(middle)))
  }
  return paths[0]
}

function joinPath(kit: PathKit, op: BooleanOperation, path: KitPath, other: KitPath): void {
  if (!path.op(other, kit.PathOp[OPERATIONS[op]])) throw new Error('the paths cannot be combined')
}

function buildPath(kit: PathKit, [d, matrix, fillRule]: PathInfo): KitPath | null {
  try {
    // The kit would cut each arc into many pieces.
    const path = kit.FromSVGString(new PathData({ unArc: true }).addString(d).toString())
    if (!path) throw new Error('not a path')
    if (matrix) path.transform(...matrix)
    path.setFillType(fillRule === 'evenodd' ? kit.FillType.EVENODD : kit.FillType.WINDING)
    return path
  } catch (error) {
    reportFault('A path could not be prepared:', error)
    return null
  }
}
