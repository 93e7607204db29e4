import { join } from 'node:path'
import type { KitMethods } from '@/common/kit-calls'
import type { CreateService } from '../../bridge/service'
import { KitThreads } from '../../kit/threads'
import { cameraMethods } from './cameras'
import { drawingMethods } from './drawings'
import { jobMethods } from './jobs'
import { unsupported, type Kit } from './kit'
import { KitPaths } from './paths'
import { surfaceMethods } from './surfaces'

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
  const threads = new KitThreads(join(import.meta.dirname, 'kit-worker.js'))
  const kit: Kit = { threads, paths: new KitPaths(context), temp: context.folders.temp }
  return {
    name: 'qwasm',
    methods: {
      ...Object.fromEntries(WITHOUT_CALLER.map((name) => [name, () => unsupported])),
      ...jobMethods(kit),
      ...drawingMethods(kit),
      ...surfaceMethods(kit),
      ...cameraMethods(kit),
    },
    close: () => threads.close(),
  }
}
