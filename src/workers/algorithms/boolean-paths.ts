import type { KitPath, PathKit } from '@/geometry/path/path-kit'
import { PathData } from '@/geometry/path/path-data'

export type BooleanOperation = 'union' | 'difference' | 'intersection' | 'xor'

/** Nine numbers of a 3 × 3 matrix, row by row. */
export type MatrixRows = number[]
export type PathInfo = [d: string, matrix: MatrixRows | undefined | null, fillRule: string]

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
  let result: KitPath | undefined
  try {
    for (const info of pathInfos) {
      const path = buildPath(kit, info)
      if (!path) continue
      if (!result) {
        result = path
        continue
      }
      const isCombined = result.op(path, kit.PathOp[OPERATIONS[op]])
      path.delete()
      if (!isCombined) throw new Error('the paths cannot be combined')
    }
    if (!result) return null
    if (matrix) result.transform(...matrix)
    return { dPath: result.toSVGString(), fillRule: result.getFillTypeString() === 'evenodd' ? 'evenodd' : 'nonzero' }
  } finally {
    result?.delete()
  }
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
    console.error(error)
    return null
  }
}
