import { basename } from 'node:path'
import type { HostContext, HostMethod } from '../../bridge/service'
import { download, isTrustedSource } from '../../net/download'
import { failureCode, Replaced, type Jobs } from '../../net/jobs'
import { asForm, upload } from '../../net/upload'

/** Files that come from the network by address, and programs that go to a machine. */
export function transferMethods(context: HostContext, jobs: Jobs): Record<string, HostMethod> {
  const { emit, log, machineAddress, pagePath, resolvePath } = context

  async function runDownload(url: string, target: string, taskId: string) {
    const report = (event: object) => emit('qfile', 'downloadFile', { taskId, ...event })
    try {
      await jobs.run(`download ${taskId}`, (signal) =>
        download(url, target, {
          machineAddress,
          signal,
          onProgress: steps((progressValue) => report({ code: 0, progressValue })),
        }),
      )
      report({ code: 1, progressValue: 1, path: pagePath(target) })
    } catch (error) {
      log('warn', 'download failed:', (error as Error).message)
      report({ code: failureCode(error) })
    }
  }

  return {
    /** Answers whether the download has started; the rest comes as events. */
    downloadFile(url: string, path: string, taskId: string) {
      const address = URL.parse(url)
      if (!address || !isTrustedSource(address)) return false
      void runDownload(url, resolvePath(path, 'write'), taskId)
      return true
    },
    cancelDownloadFile: (taskId: string) => jobs.cancel(`download ${taskId}`),

    /** Ends with an event that holds the machine's own answer. */
    uploadGcode(url: string, head: string, tail: string, path: string, useFormData: boolean, contentType?: string) {
      const file = resolvePath(path)
      const type = contentType || 'text/plain'
      const pieces = [head ?? '', { file }, tail ?? '']
      const body = useFormData
        ? asForm([{ name: 'file', fileName: basename(file), type, pieces }])
        : { pieces, headers: { 'content-type': type } }
      const report = (value: unknown) => emit('qfile', 'uploadGcode', value)
      jobs
        .run('uploadGcode', (signal) =>
          upload(url, body.pieces, { machineAddress, signal, headers: body.headers, onProgress: steps(report) }),
        )
        .then(
          (text) => report(asAnswer(text)),
          (error) => {
            if (error instanceof Replaced) return
            log('warn', 'upload to the machine failed:', error.message)
            report(failureCode(error))
          },
        )
      return true
    },
    cancelUploadGcode: () => jobs.cancel('uploadGcode'),
  }
}

/** A number would be taken for progress, so an answer that reads like one travels as a JSON text. */
const asAnswer = (text: string) => (Number.isFinite(Number(text)) ? JSON.stringify(text) : text)

/** Passes on one value for each hundredth, not one for each piece of the file. */
export function steps(report: (part: number) => void) {
  let last = -1
  return (part: number) => {
    const step = Math.floor(part * 100)
    if (step > last) report((last = step) / 100)
  }
}
