import { join } from 'node:path'
import type { KitMethods } from '@/common/kit-calls'
import type { CreateService } from '../../bridge/service'
import { KitProcesses } from '../../kit/processes'
import { cameraMethods } from './cameras'
import { drawingMethods } from './drawings'
import { FocusSearches } from './focus'
import { jobMethods } from './jobs'
import { unsupported, type Kit } from './kit'
import { KitPaths } from './paths'
import { smartFillMethods } from './smart-fill'
import { surfaceMethods } from './surfaces'
import { Unfinished } from './unfinished'

/** The page knows these calls, but nothing in it makes them. */
const WITHOUT_CALLER: (keyof KitMethods)[] = [
  'calcuProcTime_file',
  'genGcodeToImage',
  'cancelGcodeToImage',
  'svgToPngSync',
  'RotateImageSync',
  'QX404CorrectImageSync',
  'QX404MeasureLOCALSync',
]

/** The algorithm kit: pictures and prepared jobs in, programs, times and toolpaths out. */
export const createKitService: CreateService = (context) => {
  const processes = new KitProcesses(join(import.meta.dirname, 'kit-worker.js'))
  const { machineAddress, folders } = context
  const kit: Kit = {
    processes,
    paths: new KitPaths(context),
    machineAddress,
    temp: folders.temp,
    unfinished: new Unfinished(),
  }
  const searches = new FocusSearches(kit)
  return {
    name: 'qwasm',
    methods: {
      ...Object.fromEntries(WITHOUT_CALLER.map((name) => [name, () => unsupported])),
      ...jobMethods(kit),
      ...drawingMethods(kit),
      ...surfaceMethods(kit),
      ...cameraMethods(kit),
      ...smartFillMethods(kit),
      qx402CoincideMeasure: (address, action) =>
        address && action !== 'destroyWorker' ? searches.run(address) : searches.end(address),
    } satisfies Partial<KitMethods>,
    async close() {
      // A machine that no longer answers must not keep the processes open.
      await searches.end().catch(() => undefined)
      await processes.close()
    },
  }
}
