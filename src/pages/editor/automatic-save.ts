import { delay } from 'es-toolkit'
import { saveFailure } from '@/common/host-failures'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { askBeforeClosing } from '@/kit'
import { RELEASE_DELAY } from '@/project/canvas-manager/pages'

const SAVE_EVERY = 55_000
/** Time after which saving is tried again when it has failed (ms): the host may have been started anew. */
const RETRY_AFTER = 5000
/** Largest share of the time that saving may take. A change is saved at once, but photos make projects large. */
const LONGEST_SHARE = 0.1

/** Saves the open project after each change, and now and then in any case. */
export class AutomaticSave {
  private interval: ReturnType<typeof setInterval> | undefined
  private next: ReturnType<typeof setTimeout> | undefined
  /** Earliest time of the next save after a change. */
  private nextAt = 0
  private hasChanged = false
  private hasFailed = false
  private savesUnderWay = 0

  /** Whether changes would be lost if the page were closed now. */
  get isPending(): boolean {
    return this.hasChanged || this.hasFailed || this.savesUnderWay > 0 || services.canvasStore.covers.isPending
  }

  start(): void {
    this.interval = setInterval(() => this.save(), SAVE_EVERY)
  }

  /** Other pages, as that of a job, may come before the last changes are kept, and stay for hours. */
  async finish(): Promise<void> {
    if (!this.interval) return
    clearInterval(this.interval)
    clearTimeout(this.next)
    this.interval = undefined
    if (!this.isPending) return
    const stopAsking = askBeforeClosing(() => !!services.projectStore.current)
    await this.saveNow()
    while (this.hasFailed) {
      await delay(RETRY_AFTER)
      await this.saveNow()
    }
    stopAsking()
  }

  noteChange(): void {
    if (!this.interval) return
    this.hasChanged = true
    if (!this.next) this.saveIn(this.nextAt - performance.now())
  }

  private saveIn(delay: number): void {
    this.next = setTimeout(() => this.save(), delay)
  }

  private async save(): Promise<void> {
    clearTimeout(this.next)
    this.next = undefined
    if (services.canvasStore.pages.isHeld) return this.saveIn(RELEASE_DELAY)
    await this.saveNow()
  }

  private async saveNow(): Promise<void> {
    const { projectStore, modal } = services
    const started = performance.now()
    const hadChanged = this.hasChanged
    let isSaved = false
    this.hasChanged = false
    this.savesUnderWay++
    try {
      isSaved = await projectStore.saveCurrent()
      this.hasFailed = false
    } catch (error) {
      appLogger.warn('automatic save', error)
      // One message will do: who goes on working must know that it is not kept.
      if (!this.hasFailed) modal.showToast({ icon: 'error', msg: saveFailure(error) })
      this.hasFailed = true
      if (this.interval && !this.next) this.saveIn(RETRY_AFTER)
    }
    this.savesUnderWay--
    this.hasChanged ||= hadChanged && !isSaved
    this.nextAt = started + (performance.now() - started) / LONGEST_SHARE
  }
}
