import { reportFault } from '@/common/faults'
import type { WorkerFaultMessage } from './messages'

const isFault = (data: unknown): data is WorkerFaultMessage => (data as WorkerFaultMessage | null)?.type === 'fault'

/** Reports what a worker has survived, as if it had happened in the page. */
export function hearFaults(worker: Worker): Worker {
  worker.addEventListener('message', (event: MessageEvent) => {
    if (!isFault(event.data)) return
    event.stopImmediatePropagation()
    reportFault(...event.data.fault)
  })
  return worker
}
