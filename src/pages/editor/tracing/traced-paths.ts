import type { TracedPath } from '@/canvas/tools/tracing/trace-preview'
import type { TraceResult } from '@/workers/clients/trace-clients'

/** More than this no machine and no page works through. */
const MOST = { characters: 6_000_000, curves: 100_000, paths: 2000 }

/** Outlines that the tracer gives where it has found nothing. */
const NOTHING = ['', 'M0,0']

export function pathsOf(result: TraceResult): TracedPath[] {
  const entries = typeof result === 'string' ? [{ path: result, color: '' }] : result
  return entries
    .flatMap(({ path, color }) => {
      const channels = color ? color.split(',').map(Number) : undefined
      return [path ?? []].flat().map((dPath) => ({ dPath: dPath.trim(), color: channels }))
    })
    .filter(({ dPath }) => !NOTHING.includes(dPath))
}

export const isTooMuch = (paths: readonly TracedPath[]): boolean =>
  paths.length > MOST.paths ||
  paths.some(({ dPath }) => dPath.length > MOST.characters || (dPath.match(/c/gi)?.length ?? 0) > MOST.curves)
