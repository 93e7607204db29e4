/*
 * Gives the page shared clients for its workers. A getter fills its slot in a module-wide table on
 * the first read and returns the same client afterwards. The destroy methods end a client and
 * empty its slot, so the next read makes a new one.
 */
import { ClipperHelper, OutlineHelper } from '../clients/outline-clients'
import { PathSimplifyHelper, SkPathHelper } from '../clients/path-clients'
import { ProjectCacheHelper } from '../clients/project-cache-client'
import { CenterTracingHelper, PotraceHelper } from '../clients/trace-clients'

interface Clients {
  clipper: ClipperHelper
  outline: OutlineHelper
  potrace: PotraceHelper
  projectCache: ProjectCacheHelper
  skPath: SkPathHelper
  centerTracing: CenterTracingHelper
  simplifyPath: PathSimplifyHelper
}

/**
 * The table belongs to the module, so all code that imports it in one thread shares these clients.
 */
const slots: Partial<Clients> = {}

/** One client for each kind of worker, made when it is first asked for. Idle workers end by themselves. */
export class WorkerManager {
  static get clipperWorker(): ClipperHelper {
    slots.clipper ??= new ClipperHelper()
    return slots.clipper
  }

  static get outlineWorker(): OutlineHelper {
    slots.outline ??= new OutlineHelper()
    return slots.outline
  }

  static get potraceWorker(): PotraceHelper {
    slots.potrace ??= new PotraceHelper()
    return slots.potrace
  }

  static get projectCacheWorker(): ProjectCacheHelper {
    slots.projectCache ??= new ProjectCacheHelper()
    return slots.projectCache
  }

  static get skPathWorker(): SkPathHelper {
    slots.skPath ??= new SkPathHelper()
    return slots.skPath
  }

  static get centerTracingWorker(): CenterTracingHelper {
    slots.centerTracing ??= new CenterTracingHelper()
    return slots.centerTracing
  }

  static get simplifyPathWorker(): PathSimplifyHelper {
    slots.simplifyPath ??= new PathSimplifyHelper()
    return slots.simplifyPath
  }

  /**
   * Does nothing when no client was made. A caller that kept the old client must read the getter
   * again to get the new one.
   */
  static destroyOutlineHelper(): void {
    slots.outline?.destroy()
    slots.outline = undefined
  }

  /** Ends the client for unions; with an id, only that very one. */
  static destroySkPathHelper(id?: string): void {
    // An id that no longer matches belongs to an earlier client, so its holder can't end the one
    // that has taken its place.
    if (!slots.skPath || (id && id !== slots.skPath.id)) return
    slots.skPath.destroy()
    slots.skPath = undefined
  }
}
