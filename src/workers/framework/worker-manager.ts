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

const slots: Partial<Clients> = {}

/** One client for each kind of worker, made when it is first asked for. Idle workers end by themselves. */
export class WorkerManager {
  static get clipperWorker(): ClipperHelper {
    return (slots.clipper ??= new ClipperHelper())
  }

  static get outlineWorker(): OutlineHelper {
    return (slots.outline ??= new OutlineHelper())
  }

  static get potraceWorker(): PotraceHelper {
    return (slots.potrace ??= new PotraceHelper())
  }

  static get projectCacheWorker(): ProjectCacheHelper {
    return (slots.projectCache ??= new ProjectCacheHelper())
  }

  static get skPathWorker(): SkPathHelper {
    return (slots.skPath ??= new SkPathHelper())
  }

  static get centerTracingWorker(): CenterTracingHelper {
    return (slots.centerTracing ??= new CenterTracingHelper())
  }

  static get simplifyPathWorker(): PathSimplifyHelper {
    return (slots.simplifyPath ??= new PathSimplifyHelper())
  }

  static destroyOutlineHelper(): void {
    slots.outline?.destroy()
    slots.outline = undefined
  }

  /** Ends the client for unions; with an id, only that very one. */
  static destroySkPathHelper(id?: string): void {
    if (!slots.skPath || (id && id !== slots.skPath.id)) return
    slots.skPath.destroy()
    slots.skPath = undefined
  }
}
