import { stopProgram } from '../vr/stopping'
import type { Vr1Session } from './session'

/** Stops whatever the machine does, which then reports what has stopped. */
export const stopWork = ({ machine, calls }: Vr1Session): Promise<void> => stopProgram(machine, calls)
