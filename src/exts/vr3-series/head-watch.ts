import { orAborted, withTimeout } from '@lathmere/common'
import type { Report } from '@lathmere/framework'
import { nameOf } from './alarms'
import { HeadStopped } from './head'

const STOPPED: readonly string[] = ['STATUS_CONTROLLER.FOCUS_STOPED', 'STATUS_CONTROLLER.AXIS_HOME_STARTED']

/** Ends tasks of the head by what the machine reports of it. */
export class HeadWatch {
  private readonly listeners = new Set<(report: Report) => void>()

  constructor(private readonly closed: AbortSignal) {}

  read(report: Report): void {
    for (const listen of [...this.listeners]) listen(report)
  }

  /** Fails when somebody stops the head at the machine before the task is over. */
  unlessStopped<T>(task: () => Promise<T>): Promise<T> {
    let stop!: (reason: HeadStopped) => void
    const stopped = new Promise<never>((_, reject) => {
      stop = reject
    })
    return this.whileListening(
      (report) => STOPPED.includes(nameOf(report)) && stop(new HeadStopped(String(report.info))),
      () => Promise.race([task(), stopped]),
    )
  }

  /** Listens before it sends: a quick head is there by the time of the answer. What isn't wanted is passed over. */
  untilReported(
    name: string,
    limit: number,
    send: () => Promise<unknown>,
    isWanted: (report: Report) => boolean = () => true,
  ): Promise<unknown> {
    let arrive!: () => void
    const arrival = new Promise<void>((resolve) => {
      arrive = resolve
    })
    return this.whileListening(
      (report) => nameOf(report) === name && isWanted(report) && arrive(),
      () => withTimeout(() => Promise.all([arrival, send()]), limit, new Error('the head did not arrive')),
    )
  }

  private async whileListening<T>(listen: (report: Report) => void, task: () => Promise<T>): Promise<T> {
    this.listeners.add(listen)
    try {
      return await orAborted(task(), this.closed)
    } finally {
      this.listeners.delete(listen)
    }
  }
}
