import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

setFlagsFromString('--expose-gc')

/** Pictures lie outside the collector's own memory: it sees no reason to run while they pile up. */
export const freeMemory = runInNewContext('gc') as () => void
