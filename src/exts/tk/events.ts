import { PROCESSING_EVENT, SYSTEM_EVENT } from '@lathmere/common'
import { BaseEvents } from '@lathmere/framework'
import { WORD } from './status'
import type { TkExt } from './ext'

export class TkEvents extends BaseEvents {
  declare protected readonly ext: TkExt

  override onActive(): void {
    this.ext.emit(SYSTEM_EVENT.BATCH_UPDATE_PROCESSING_AREA)
    super.onActive()
  }

  override async onConnected(): Promise<void> {
    const { ext } = this
    ext.deviceInfo = { currentStatus: PROCESSING_EVENT.IDLE }
    ext.useHeadDefaults()
    await this.readState()
    const isIdle = await ext.apis!.getWorkingSta()
    if (!isIdle) ext.deviceCmdParsing(this.wasPaused ? WORD.PAUSED : WORD.WORKING_OFFLINE)
    await super.onConnected()
  }

  /** A machine says only that it is busy; how its job was left stands in the list of jobs. */
  private get wasPaused(): boolean {
    const { appContext, deviceInfo } = this.ext
    const jobs: { snCode?: string; currentStatus?: string }[] =
      appContext.utils.taskListManager.taskList.processingTasks
    return jobs.some(
      ({ snCode, currentStatus }) => snCode === deviceInfo.snCode && currentStatus === PROCESSING_EVENT.PAUSE_PROCESS,
    )
  }

  /** What a model asks of a new machine. */
  protected async readState(): Promise<void> {}

  override onDisconnect(reason?: unknown): void {
    super.onDisconnect(reason)
    const { ext } = this
    ext.showFramingNotice(false)
    ext.noteLightOff()
    ext.flags.isStreaming = false
    ext.hasUploadGcode = false
  }
}
