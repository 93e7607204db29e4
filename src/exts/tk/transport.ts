/*
 * Takes a job to the machine over the network or the cable, and ends it there. Both ways begin in
 * upload, which stores head and tail with the task, and readTask later fetches them together with
 * the program's path. Over the network the program goes out at once. On the cable the job is first
 * only announced, and stream sends it afterwards. Progress and endings are told to the driver as
 * words through deviceCmdParsing.
 */
import { WORD } from './status'
import type { TkExt } from './ext'

export interface UploadRequest {
  onProgress?: (fraction: number) => void
  isFullPath?: boolean
}

/** The machine need not do more than read a short request. */
const STOP_LIMIT = 5000

/** Brings jobs to the machine and ends them. */
export class TkTransport {
  /**
   * Set by the native upload once it hands over its cancel function, so it stays undefined for
   * jobs on the cable.
   */
  private cancelNativeUpload: (() => void) | undefined

  constructor(private readonly ext: TkExt) {}

  async upload(request: UploadRequest = {}): Promise<true> {
    const { ext } = this
    ext.hasCancelProcess = false
    ext.clearMoveFlags()
    // A repeated job keeps the head and tail that were stored before. If there are none, readTask
    // refuses it.
    if (!ext.againProcess) await this.storeHeadAndTail()
    return ext.isWifiConnect ? this.sendOverNetwork(request) : this.announceOnCable()
  }

  /** Kept with the task: whoever sends it again, or later, sends what belongs to it. */
  private async storeHeadAndTail(): Promise<void> {
    const { gcodeBuilder, dataParser, taskManager, deviceInfo } = this.ext
    gcodeBuilder.generalGcodeHeadAndTail()
    const { head, tail } = dataParser.source
    await taskManager.addHeadAndTailCode(deviceInfo.snCode, 'head', head)
    await taskManager.addHeadAndTailCode(deviceInfo.snCode, 'tail', tail)
  }

  private async readTask() {
    const { taskManager, deviceInfo } = this.ext
    const headCode: string = await taskManager.readHeadAndTailCode(deviceInfo.snCode, 'head')
    const tailCode: string = await taskManager.readHeadAndTailCode(deviceInfo.snCode, 'tail')
    const path: string = taskManager.getTask(deviceInfo.snCode).gcode
    // An empty text counts as missing too, so a program can't go out without its head or tail.
    if (!path || !headCode || !tailCode) throw new Error('the job is not complete')
    return { headCode, tailCode, path }
  }

  private async sendOverNetwork({ onProgress, isFullPath = false }: UploadRequest): Promise<true> {
    const { ext } = this
    const { baseUrl, url, params } = await ext.apis!.uploadGcode({ method: 'info' })
    // filetype comes last and so replaces one that params may bring.
    const query = new URLSearchParams({ ...params, filetype: '1' })
    const { path, ...texts } = await this.readTask()
    const reply = await ext.uploadGCodeByNative({
      url: `${baseUrl}${url}?${query}`,
      path,
      options: {
        ...texts,
        isFullPath,
        mode: 'formData',
        useFormData: true,
        onProgress: (fraction: number) => onProgress?.(fraction),
        onCancel: (cancel: () => void) => (this.cancelNativeUpload = cancel),
      },
    })
    // The answer may stand at the top or under data; the second place counts only if the first is
    // null or undefined. No reply at all is a refusal as well.
    if ((reply?.result ?? reply?.data?.result) !== 'ok') throw new Error('the machine refused the job')
    ext.deviceCmdParsing(WORD.PREPARED)
    return true
  }

  /** The program follows when the user has pressed the button on the machine. */
  private async announceOnCable(): Promise<true> {
    const { ext } = this
    try {
      await ext.sendAndWait('M8 N11', async () => {
        await ext.apis!.enterProcessingMode()
        ext.deviceCmdParsing(WORD.PREPARED)
      })
      return true
    } catch (error) {
      // Takes back the announced state while the machine is still there. The caller gets the error
      // in either case.
      if (ext.connected) ext.deviceCmdParsing(WORD.STOPPED)
      throw error
    }
  }

  /** Ends when the sending has begun. */
  async stream(): Promise<void> {
    const { ext } = this
    const { path, ...texts } = await this.readTask()
    const sending: Promise<unknown> = ext.device!.uploadFile({
      type: 'D',
      ...texts,
      name: path,
      onProgress: (fraction: number) => (ext.extInfo = { processingPercent: fraction }),
    })
    // Not awaited, so a failure while sending goes to failStream, whereas an incomplete job has
    // already rejected in readTask and reaches the caller.
    sending.then(
      () => (ext.flags.isStreaming = false),
      (error) => this.failStream(error),
    )
  }

  /** The machine waits for a program that does not come. */
  failStream(error: unknown): void {
    const { ext } = this
    ext.logError('the job was not streamed', error)
    if (!ext.connected) return
    ext.message.error('device.process.gcode_upload_fail')
    this.cancel().catch((reason) => ext.logError('the machine was not stopped', reason))
  }

  cancelUpload(): void {
    this.cancelNativeUpload?.()
    this.cancelNativeUpload = undefined
  }

  /** The state is "cancelled" at once; whoever sees it must learn when the machine may still work. */
  async stop(): Promise<unknown> {
    const { ext } = this
    // Cleared before STOPPED is read, because readStatusWord asks for stopSending on that word
    // while the flag is set.
    ext.flags.isStreaming = false
    // The requests start before the state changes and are awaited after it, so the page needn't
    // wait for the machine.
    const replies = ext.isWifiConnect ? this.stopOverNetwork() : this.stopOnCable()
    ext.deviceCmdParsing(WORD.STOPPED)
    try {
      return await replies
    } catch (error) {
      ext.message.error('device.process.cancel_not_confirmed')
      throw error
    }
  }

  private stopOverNetwork(): Promise<unknown> {
    const { endProcessing, stopProcessing } = this.ext.apis!
    // Both requests go out together, and the first failure rejects the whole.
    return Promise.all([endProcessing({ timeout: STOP_LIMIT }), stopProcessing({ timeout: STOP_LIMIT })])
  }

  private async stopOnCable(): Promise<unknown> {
    const { apis, device, leavesModeOnStop } = this.ext
    // The reading of the program ends first; the commands that stop the machine follow one by one.
    await device!.stopReadGcodeFile()
    if (leavesModeOnStop) await apis!.stopProcessMode()
    return apis!.stopProcessing()
  }

  /**
   * Goes further than stop on the cable, where it also leaves the processing mode. It does so only
   * after a confirmed stop, and returns that reply.
   */
  async cancel(): Promise<unknown> {
    const { ext } = this
    const result = await this.stop()
    if (!ext.isWifiConnect) await ext.apis!.stopProcessMode()
    return result
  }
}
