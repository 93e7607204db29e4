import type { KitAnswer } from '@/common/kit-calls'
import type { HostContext } from '../../bridge/service'
import { JobError } from '../../kit/manifest'
import type { KitProcesses } from '../../kit/processes'
import type { KitPaths } from './paths'
import type { Unfinished } from './unfinished'

/** Context of all methods of the kit. */
export interface Kit {
  processes: KitProcesses
  paths: KitPaths
  machineAddress: HostContext['machineAddress']
  /** Folder for files that nobody keeps. */
  temp: string
  unfinished: Unfinished
}

export const unsupported = { code: -1, msg: 'not supported' }

/** Callers read `code` inside the data: a job at fault is an answer, a broken request a failure. */
export async function planned<Fields extends object>(run: () => Promise<Fields | void>): Promise<KitAnswer<Fields>> {
  try {
    return { code: 0, ...(await run()) } as KitAnswer<Fields>
  } catch (error) {
    if (error instanceof JobError) return { code: -1, msg: error.message } as KitAnswer<Fields>
    throw error
  }
}
