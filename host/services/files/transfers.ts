import { basename } from 'node:path'
import type { HostContext, HostMethod } from '../../bridge/service'
import { downloadFile, isTrustedSource } from '../../net/download'
import { failureCode, Replaced, type Jobs } from '../../net/jobs'
import { asForm, uploadPieces } from '../../net/upload'

/** Runs transfers of which the page may have any number: each has an id, and reports its way and its end as events. */
export function createReporter({ emit, log }: HostContext, jobs: Jobs) {
  return async function run(
    event: 'downloadFile' | 'storePhoto',
    taskId: string,
    work: (signal: AbortSignal, onProgress: (part: number) => void) => Promise<string>,
  ) {
    const report = (about: object) => emit('qfile', event, { taskId, ...about })
    try {
      const path = await jobs.run(`${event} ${taskId}`, (signal) =>
        work(
          signal,
          reportInSteps((progressValue) => report({ code: 0, progressValue })),
        ),
      )
      report({ code: 1, progressValue: 1, path })
    } catch (error) {
      log('warn', `${event} failed:`, (error as Error).message)
      report({ code: failureCode(error) })
    }
  }
}

/** Files that come from the network by address, and programs that go to a machine. */
export function transferMethods(context: HostContext, jobs: Jobs): Record<string, HostMethod> {
  const { emit, log, machineAddress, pagePath, resolvePath } = context
  const run = createReporter(context, jobs)

  return {
    /** Answers whether the download has started; the rest comes as events. */
    downloadFile(url: string, path: string, taskId: string) {
      const address = URL.parse(url)
      if (!address || !isTrustedSource(address)) return false
      const target = resolvePath(path, 'write')
      void run('downloadFile', taskId, async (signal, onProgress) => {
        await downloadFile(url, target, { machineAddress, signal, onProgress })
        return pagePath(target)
      })
      return true
    },
    cancelDownloadFile: (taskId: string) => jobs.cancel(`downloadFile ${taskId}`),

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
          uploadPieces(url, body.pieces, {
            machineAddress,
            signal,
            headers: body.headers,
            onProgress: reportInSteps(report),
          }),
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
export function reportInSteps(report: (part: number) => void) {
  let last = -1
  return (part: number) => {
    const step = Math.floor(part * 100)
    if (step <= last) return
    last = step
    report(step / 100)
  }
}
