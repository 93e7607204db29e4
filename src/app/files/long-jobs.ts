/**
 * Ties long transfers to the answers and events that end them. A job is registered before its
 * request is sent, so no early event is missed; `take` then finds it by kind or task id. Whatever
 * ends a job first also takes it out of its map, so that later answers and events no longer reach
 * it.
 */
export type Progress = (value: number) => void

/**
 * The two ends of a job's promise, kept so that an event arriving later can settle it.
 */
interface Job {
  resolve(value: any): void
  reject(reason: unknown): void
  onProgress?: Progress
}

type LongJob = 'uploadGcode' | 'uploadLmr' | 'uploadLmrFromSystem' | 'downloadLmr' | 'openCloudLmr' | 'uploadLmrPhoto'

/** The jobs that end by an event that is no number; the others end by the answer to their request. */
const ENDS_BY_EVENT = ['uploadGcode', 'openCloudLmr']

/** The jobs of which any number runs at a time. */
const NUMBERED = ['downloadFile', 'storePhoto']

/**
 * Code 0 reports progress, 1 means done and brings the path, and other codes mean failure.
 */
interface NumberedEvent {
  code: number
  taskId: string
  progressValue?: number
  path?: string
}

/** The host's long transfers: one of each kind at a time, and any number of those that have ids. */
export class LongJobs {
  private readonly jobs = new Map<string, Job>()
  private readonly numbered = new Map<string, Job>()

  /** A new job of a kind takes the place of the running one. */
  start<T>(kind: LongJob, onProgress: Progress | undefined, send: () => Promise<unknown>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      // Events of a kind carry no id, so from here on they count for the new job.
      this.jobs.get(kind)?.reject(new Error(`${kind} replaced`))
      const job: Job = { resolve, reject, onProgress }
      this.jobs.set(kind, job)
      // Compares the job itself, since the entry under this kind may already belong to a successor
      // that a late answer must not end.
      const isWaiting = () => this.jobs.get(kind) === job
      send().then(
        (answer) => {
          // For these kinds the answer does not end the job; it stays registered until an event
          // does.
          if (!isWaiting() || ENDS_BY_EVENT.includes(kind) || kind === 'uploadLmrPhoto') return
          this.jobs.delete(kind)
          resolve(answer as T)
        },
        (reason) => {
          if (!isWaiting()) return
          this.jobs.delete(kind)
          reject(reason)
        },
      )
    })
  }

  startNumbered(taskId: string, onProgress: Progress | undefined, send: () => Promise<boolean>): Promise<string> {
    return new Promise<string>((resolve, reject) => {
      this.numbered.set(taskId, { resolve, reject, onProgress })
      const fail = (reason: unknown) => {
        // `delete` tells whether the job was still waiting, so a late failure after its end does
        // nothing.
        if (this.numbered.delete(taskId)) reject(reason)
      }
      // True only means that the transfer began; its end comes as an event. Any falsy answer
      // rejects at once.
      send().then((started) => started || fail(new Error('transfer error')), fail)
    })
  }

  /** Takes the host's events; those of other names are none of ours. */
  take(eventName: string, data: any): void {
    if (eventName === 'hostLost') return this.failAll()
    if (NUMBERED.includes(eventName)) return this.takeNumbered(data)
    const job = this.jobs.get(eventName)
    if (!job) return
    if (eventName === 'uploadLmrPhoto') return this.takePhoto(job, data)
    // '0.35' is a number and goes on as progress, while '{"result":"ok"}' is none and ends the
    // job.
    if (ENDS_BY_EVENT.includes(eventName) && !Number.isFinite(Number(data))) {
      this.jobs.delete(eventName)
      return this.finish(eventName, job, data)
    }
    const progress = Number(data)
    // Kinds other than `uploadGcode` also see the failing value as progress before they are
    // rejected.
    if (progress >= 0 || eventName !== 'uploadGcode') job.onProgress?.(progress)
    if (progress >= 0) return
    this.jobs.delete(eventName)
    job.reject(new Error(`${eventName} error`))
  }

  private failAll(): void {
    // Collected before the maps are cleared, or there would be no one left to reject.
    const lost = [...this.jobs.values(), ...this.numbered.values()]
    this.jobs.clear()
    this.numbered.clear()
    for (const { reject } of lost) reject(new Error('networkError'))
  }

  private finish(eventName: string, job: Job, data: any): void {
    // Only the G-code answer is parsed; text that is not JSON rejects the job.
    if (eventName !== 'uploadGcode') return job.resolve(data)
    try {
      job.resolve(typeof data === 'string' ? JSON.parse(data) : data)
    } catch {
      job.reject(new Error('uploadGcode error'))
    }
  }

  private takePhoto(job: Job, { code, progress, url }: { code: number; progress: number; url: string }): void {
    if (code === 0) return job.onProgress?.(progress)
    this.jobs.delete('uploadLmrPhoto')
    if (code === 1) return job.resolve(url)
    job.onProgress?.(code)
    job.reject(new Error(code === -3 ? 'Cancel' : 'Network Error'))
  }

  private takeNumbered({ code, taskId, progressValue = 0, path }: NumberedEvent): void {
    const job = this.numbered.get(taskId)
    if (!job) return
    if (code === 0) return job.onProgress?.(progressValue)
    this.numbered.delete(taskId)
    if (code === 1) return job.resolve(path)
    job.onProgress?.(code)
    // Object keys are texts, hence `String(code)`: -3 gives 'cancel', and an unlisted code such as
    // -1 gives 'transfer error'.
    job.reject(new Error({ '-2': 'networkError', '-3': 'cancel' }[String(code)] ?? 'transfer error'))
  }
}
