import type { Vr1Session } from './session'

/**
 * Stops whatever the machine does. One request ends frames and jobs; the machine then reports which of them has
 * stopped.
 */
export const stopWork = ({ calls }: Vr1Session): Promise<unknown> => calls.stop()
