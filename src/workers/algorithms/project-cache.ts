/** A display field whose value ends so stands for the side resource "<display id>.almr". */
const REFERENCE_SUFFIX = '.almr'
const LONGEST_PATH = 100_000

interface CachedDisplay {
  id: string
  type?: string
  base64?: string
  dPath?: string
  [key: string]: unknown
}

interface CacheChange {
  display: CachedDisplay
  action: 'ADD' | 'UPDATE' | 'DELETE'
}

export interface CacheRecording {
  canvasId: string
  data: CacheChange[]
}

interface CachedProject {
  canvas: { id: string; displays: CachedDisplay[] }[]
}

export interface CacheUpdate {
  projectData: CachedProject
  /** Data that must be written beside the project, by their displays' ids. */
  waitingStableResources: { fileName: string; fileContent: string }[]
}

/** Brings a project up to date with recorded changes and moves big data out of it. */
export function updateProjectCache(recordings: CacheRecording[], project: string): CacheUpdate | undefined {
  const projectData = JSON.parse(project) as CachedProject
  const waitingStableResources: CacheUpdate['waitingStableResources'] = []
  for (const [canvasId, changes] of mergeRecordings(recordings)) {
    const canvas = projectData.canvas.find(({ id }) => id === canvasId)
    if (!canvas) return undefined
    const changed: CachedDisplay[] = []
    for (const { action, display } of changes) {
      if (action === 'DELETE') {
        canvas.displays = canvas.displays.filter(({ id }) => id !== display.id)
        continue
      }
      const field = display.type === 'BITMAP' ? 'base64' : 'dPath'
      const content = display[field]
      const isBig = field === 'base64' || (content?.length ?? 0) > LONGEST_PATH
      if (content && isBig && !content.endsWith(REFERENCE_SUFFIX)) {
        // New data is always written: a side resource that exists may be older.
        waitingStableResources.push({ fileName: display.id, fileContent: content })
        display[field] = display.id + REFERENCE_SUFFIX
      }
      changed.push(display)
    }
    const seen = new Set<string>()
    canvas.displays = [...changed, ...canvas.displays].filter(({ id }) => !seen.has(id) && seen.add(id))
  }
  return { projectData, waitingStableResources }
}

/** The newest change of each display, with the newest data that any of its changes brought. */
function mergeRecordings(recordings: CacheRecording[]): Map<string, CacheChange[]> {
  const canvases = new Map<string, Map<string, CacheChange>>()
  for (const { canvasId } of recordings) if (!canvases.has(canvasId)) canvases.set(canvasId, new Map())
  for (const { canvasId, data } of recordings.toReversed()) {
    const kept = canvases.get(canvasId)!
    // A map keeps the place of a display's first change and the value of its last.
    for (const [id, change] of new Map(data.map((change) => [change.display.id, change])))
      if (!kept.has(id)) kept.set(id, { ...change, display: { ...change.display } })
    for (const { display } of data.toReversed()) {
      const newest = kept.get(display.id)!.display
      for (const field of ['base64', 'dPath'] as const) if (display[field]) newest[field] ||= display[field]
    }
  }
  return new Map(
    [...canvases].map(([id, changes]) => [
      id,
      [...changes.values()].map((change) => {
        // Empty data means unchanged: it lies in the side resource already.
        for (const field of ['base64', 'dPath'] as const)
          if (change.display[field] === '') change.display[field] = change.display.id + REFERENCE_SUFFIX
        return change
      }),
    ]),
  )
}
