import { orAborted, withTimeout } from '@lathmere/common'
import type { Report } from '@lathmere/framework'
import { nameOf } from './alarms'
import { BY_USER, HeadStopped } from './head'

const HOMING = 'STATUS_CONTROLLER.AXIS_HOME_STARTED'
const STOPPED: readonly string[] = ['STATUS_CONTROLLER.FOCUS_STOPED', HOMING]

/** Ends tasks of the head by what the machine reports of it. */
export class HeadWatch {
  private readonly listeners = new Set<(report: Report) => void>()
  private readonly tasks = new Set<AbortController>()

  constructor(private readonly closed: AbortSignal) {}

  read(report: Report): void {
    for (const listen of [...this.listeners]) listen(report)
  }

  /** Fails when somebody stops the head before the task is over, and tells the task by its signal. */
  async unlessStopped<T>(task: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const ending = new AbortController()
    const { signal } = ending
    this.tasks.add(ending)
    try {
      return await this.whileListening(
        (report) => {
          const name = nameOf(report)
          if (STOPPED.includes(name)) ending.abort(new HeadStopped(String(report.info), name === HOMING))
        },
        () => orAborted(task(signal), signal),
      )
    } finally {
      this.tasks.delete(ending)
    }
  }

  /** Ends the tasks for a user who doesn't want them any more. */
  endTasks(): void {
    for (const task of [...this.tasks]) task.abort(new HeadStopped(BY_USER))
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
