import type { BooleanResult, PathOpData } from '../algorithms/boolean-paths'
import { IDLE_TIME, WorkerBasic } from '../framework/worker-basic'
import { WorkerPool, type AddCallback } from '../framework/worker-pool'

export interface GroupingEntry {
  path: string[] | null
  /** "red,green,blue". */
  color: string
}

/** Joins traced outlines of one colour into compound paths. */
export class SvgPathCombinedHelper extends WorkerPool {
  constructor() {
    super(() => new Worker(new URL('../scripts/combined-path-worker.ts', import.meta.url), { type: 'module' }), 10)
  }

  async combinedPath(entries: GroupingEntry[], addCallback?: AddCallback): Promise<GroupingEntry[]> {
    await Promise.all(
      entries.map(async (entry) => {
        if (!Array.isArray(entry.path)) return
        entry.path = await this.executeTask<string[]>({ type: 'combinedPath', params: [entry.path], addCallback })
      }),
    )
    return entries
  }
}

export class SkPathHelper extends WorkerBasic {
  readonly id = String(Date.now())

  constructor() {
    super(() => new Worker(new URL('../scripts/boolean-worker.ts', import.meta.url), { type: 'module' }), IDLE_TIME)
  }

  boolOp(data: PathOpData): Promise<BooleanResult | null> {
    return this.request({ type: 'boolOp', data })
  }
}

interface SimplifyOptions {
  threshold?: number
  smoothAngle?: number
  repeatTime?: number
}

export class PathSimplifyHelper extends WorkerPool {
  constructor() {
    super(() => new Worker(new URL('../scripts/simplify-worker.ts', import.meta.url), { type: 'module' }), 3)
  }

  simplifyPath(
    paths: string | string[],
    { threshold, smoothAngle, repeatTime }: SimplifyOptions = {},
    addCallback?: AddCallback,
  ): Promise<(string | null)[]> {
    return Promise.all(
      [paths].flat().map((path) =>
        this.executeTask<string | null>({
          type: 'simplifyPath',
          params: [path, threshold, smoothAngle, repeatTime],
          addCallback,
        }),
      ),
    )
  }
}
