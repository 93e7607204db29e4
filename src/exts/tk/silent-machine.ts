import { sleep } from '@lathmere/common'

const QUESTION_INTERVAL_MS = 1000

/** Older firmware says nothing by itself. Every second it is asked whether it is idle, and each change is passed on. */
export class SilentMachine {
  /** Whether it was idle when it was asked last, or is known to be. */
  wasIdle = true
  private isLeftAlone = false

  constructor(
    private readonly isIdle: () => Promise<boolean>,
    private readonly onChange: (isIdle: boolean) => void,
    closed: AbortSignal,
  ) {
    void this.follow(closed)
  }

  /** Ends when the machine is idle again after a move, which is no change to be passed on. */
  move(start: () => Promise<unknown>, signal?: AbortSignal): Promise<void> {
    return this.leaveAlone(async () => {
      await start()
      do {
        await sleep(QUESTION_INTERVAL_MS)
        signal?.throwIfAborted()
      } while (!(await this.isIdle()))
    })
  }

  /** Passes nothing on until the task is over: a machine that takes a program may call that work, too. */
  async leaveAlone<T>(task: () => Promise<T>): Promise<T> {
    this.isLeftAlone = true
    try {
      return await task()
    } finally {
      this.isLeftAlone = false
    }
  }

  private async follow(closed: AbortSignal): Promise<void> {
    while (!closed.aborted) {
      await sleep(QUESTION_INTERVAL_MS)
      if (this.isLeftAlone) continue
      const isIdle = await this.isIdle().catch(() => this.wasIdle)
      if (this.isLeftAlone || closed.aborted || isIdle === this.wasIdle) continue
      this.wasIdle = isIdle
      this.onChange(isIdle)
    }
  }
}
