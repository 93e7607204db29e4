import { PROCESSING_EVENT } from '@lathmere/common'
import type { Status } from '@lathmere/framework'
import type { Vr } from './info'
import { stateOf } from './words'

interface StopCalls {
  stop(): Promise<unknown>
  status(): Promise<Parameters<typeof stateOf>[0]>
}

const isWaiting = (status: Status) => status === PROCESSING_EVENT.BEFORE_START

/**
 * Stops a frame or a job. A machine that shows where a job will lie while that waits for the button ends only the frame
 * at first.
 */
export async function stopProgram(machine: Vr<any, any>, calls: StopCalls): Promise<void> {
  const { taskId } = machine.info
  // By the time of an answer somebody else may have sent the next one.
  const hasJob = () => isWaiting(machine.info.status) && machine.info.taskId === taskId
  await calls.stop()
  if (hasJob() && isWaiting(stateOf(await calls.status())) && hasJob()) await calls.stop()
}
