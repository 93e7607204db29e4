/*
 * Carries projects, covers and photos between the disk and the cloud services. Project transfers
 * go through `transfer`, which runs them as a job under the method's name and sends progress, end
 * or failure as 'qfile' events. An upload stores the files first and then a record that points to
 * their addresses; a download lands in the temp folder or in a cache before it is used. The cancel
 * methods find a job by the same name under which it was started.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { PhotoUpload } from '@/common/photo-upload'
import type { HostContext, HostMethod } from '../../bridge/service'
import { uniqueStamp } from '../../files/unique-name'
import { dataOf } from '../../net/cloud-answer'
import { downloadFile } from '../../net/download'
import { failureCode, Replaced, type Jobs } from '../../net/jobs'
import { storePhoto } from '../../net/photo-storage'
import { asForm, uploadPieces } from '../../net/upload'
import type { Projects } from './projects'
import { createReporter, reportInSteps } from './transfers'

/**
 * Appended to the page's `storage` address; the path below goes with `domain`.
 */
const STORAGE_PATH = '/v1/web/storage/file'
const PROJECTS_PATH = '/v1/web/my/file'

type Report = (progress: number) => void

/** The user's projects and photos in the cloud space. The page says where the services are and who asks. */
export function cloudMethods(context: HostContext, jobs: Jobs, projects: Projects): Record<string, HostMethod> {
  const { emit, folders, machineAddress, pagePath, resolvePath } = context
  const run = createReporter(context, jobs)

  /** Runs a transfer whose progress ends with 1 only once everything is done. */
  async function transfer<T>(name: string, work: (signal: AbortSignal, report: Report) => Promise<T>): Promise<T> {
    // One number carries everything: a share from 0 to 1, or a failure code in its place.
    const report: Report = (part) => emit('qfile', name, part)
    try {
      // The bytes may all be sent while the record is still to be stored, so the work itself can
      // report 0.99 at most.
      const result = await jobs.run(name, (signal) =>
        work(
          signal,
          reportInSteps((part) => report(Math.min(part, 0.99))),
        ),
      )
      report(1)
      return result
    } catch (error) {
      // Events carry only the method's name, so the code of a replaced job would look like the
      // failure of the one that took its place.
      if (!(error instanceof Replaced)) report(failureCode(error))
      throw error
    }
  }

  // Uploads one file as a form and returns the address that the storage gave it.
  async function store(base: string, token: string, path: string, signal: AbortSignal, onProgress: Report) {
    const { pieces, headers } = asForm([{ name: 'file', fileName: basename(path), pieces: [{ file: path }] }])
    const options = { machineAddress, signal, headers: { ...headers, uToken: token }, onProgress }
    return dataOf(await uploadPieces(base + STORAGE_PATH, pieces, options)).url as string
  }

  // What an upload needs, whether the project comes from the shelf or straight from a file.
  interface Upload {
    storage: string
    domain: string
    token: string
    /**
     * Passed on into the record unread, so its type does not matter here.
     */
    uid: unknown
    path: string
    name: string
    extId: string
    /** A picture as data address text, or "". */
    cover: string
  }

  async function storeProject(project: Upload, signal: AbortSignal, report: Report) {
    const { storage, domain, token, uid, path, name, extId } = project
    // The order matters: the record holds both addresses, so it comes last, and a failed upload
    // leaves no record. Only the project file reports progress; the cover and the record stay
    // silent.
    const url = await store(storage, token, path, signal, report)
    const cover = project.cover ? await storePicture(project, signal) : ''
    const record = JSON.stringify({ name, url, cover, uid, deviceExtID: extId })
    const headers = { 'content-type': 'application/json;charset=UTF-8', uToken: token }
    return dataOf(
      await uploadPieces(domain + PROJECTS_PATH, [record], {
        machineAddress,
        signal,
        headers,
        onProgress: () => undefined,
      }),
    )
  }

  async function storePicture({ storage, token, cover }: Upload, signal: AbortSignal) {
    // `data:image/jpeg;base64,AAAA` gives the type `jpeg` and the content `AAAA`. The type becomes
    // the extension of the uploaded file.
    const [, type = 'png', content = ''] = /^data:image\/(\w+);base64,(.*)$/s.exec(cover) ?? []
    const file = join(folders.temp, `${uniqueStamp()}.${type}`)
    await writeFile(file, Buffer.from(content, 'base64'))
    // The temporary picture goes whether the upload succeeds or fails.
    return store(storage, token, file, signal, () => undefined).finally(() => rm(file, { force: true }))
  }

  // The same address gives the same name, so a project opened earlier is found without asking the
  // cloud.
  const cachePath = (url: string) => join(folders.root, 'cloud', createHash('sha1').update(url).digest('hex') + '.lmr')

  const fetchTo = (url: string, target: string, signal: AbortSignal, onProgress: Report) =>
    downloadFile(url, target, { machineAddress, signal, onProgress })

  return {
    uploadLmr: (storage: string, domain: string, fileId: string, token: string, uid: unknown) =>
      transfer('uploadLmr', async (signal, report) => {
        const project = projects.localProject(fileId)
        // Thrown inside the transfer, so the page gets a failure event as well as the rejected
        // call.
        if (!project) throw new Error('There is no such project')
        // The shot is kept as data address text, which is the form that `storePicture` takes
        // apart.
        const cover = project.shot ? await readFile(resolvePath(project.shot), 'utf8') : ''
        const about = { storage, domain, token, uid, name: project.name, extId: project.extId, cover }
        return storeProject({ ...about, path: resolvePath(project.path) }, signal, report)
      }),
    uploadLmrFromSystem: (storage: string, domain: string, path: string, token: string, uid: unknown) =>
      transfer('uploadLmrFromSystem', async (signal, report) => {
        const file = resolvePath(path)
        // A project file is JSON that may carry its own cover and device; older or plain ones
        // without them count as empty.
        const { extId = '', cover = '' } = JSON.parse(await readFile(file, 'utf8'))
        const name = basename(file).replace(/\.lmr$/i, '')
        return storeProject({ storage, domain, token, uid, path: file, name, extId, cover }, signal, report)
      }),
    downloadLmr: (cover: string, url: string, name: string, extId: string) =>
      transfer('downloadLmr', async (signal, report) => {
        const file = join(folders.temp, `${uniqueStamp()}.lmr`)
        const shot = file + '.shot'
        // Both files must have arrived before the project is kept, so a failed download adds
        // nothing to the shelf. Without a cover, `cover && shot` passes the empty text on.
        await fetchTo(url, file, signal, report)
        if (cover) await fetchPicture(cover, shot, signal)
        return { fileId: await projects.saveLocal(name, file, '', cover && shot, extId) }
      }),

    // Only works out the path; the file need not have been fetched yet.
    getLmrCloudFilePath: (url: string) => pagePath(cachePath(url)),
    /** Ends with an event that holds the local path. */
    openCloudLmr(url: string) {
      const file = cachePath(url)
      // A cached project starts no job and reports no progress, only its path.
      const fetched = existsSync(file)
        ? Promise.resolve()
        : transfer('openCloudLmr', (signal, report) => fetchTo(url, file, signal, report))
      // `transfer` has already reported a failure, so the second handler merely keeps the
      // rejection from going unhandled.
      fetched.then(
        () => emit('qfile', 'openCloudLmr', pagePath(file)),
        () => undefined,
      )
      return true
    },

    async uploadLmrPhoto(storage: string, token: string, path: string) {
      // These events are objects: code 0 with progress, code 1 with the address, or a failure code
      // alone.
      const report = (event: object) => emit('qfile', 'uploadLmrPhoto', event)
      try {
        const url = await jobs.run('uploadLmrPhoto', (signal) =>
          store(
            storage,
            token,
            resolvePath(path),
            signal,
            reportInSteps((progress) => report({ code: 0, progress })),
          ),
        )
        report({ code: 1, progress: 1, url })
        return url
      } catch (error) {
        report({ code: failureCode(error) })
        throw error
      }
    },

    /** Answers at once; the rest comes as events. */
    storePhoto(about: PhotoUpload, taskId: string) {
      // Resolved before the job starts, so a path that is refused fails the call itself.
      const photo = { ...about, file: resolvePath(about.file) }
      // Inside the arrow function `storePhoto` is the imported function, not this method.
      void run('storePhoto', taskId, (signal, onProgress) => storePhoto(photo, { machineAddress, signal, onProgress }))
      return true
    },
    // The task's id is part of the name, so one photo can be stopped while others go on.
    cancelStorePhoto: (taskId: string) => jobs.cancel(`storePhoto ${taskId}`),

    cancelUploadLmr: () => jobs.cancel('uploadLmr'),
    cancelUploadLmrFromSystem: () => jobs.cancel('uploadLmrFromSystem'),
    cancelUploadLmrPhoto: () => jobs.cancel('uploadLmrPhoto'),
    cancelOpenCloudLmr: () => jobs.cancel('openCloudLmr'),
    /** The page has one slot for a download, whether the project is kept or opened. */
    cancelDownloadLmr: () => [jobs.cancel('downloadLmr'), jobs.cancel('openCloudLmr')].includes(true),
  }

  /** Covers lie on the disk as the data address that the page shows. */
  async function fetchPicture(url: string, target: string, signal: AbortSignal) {
    // The raw picture is stored at the target first and then overwritten by its text form.
    await fetchTo(url, target, signal, () => undefined)
    const bytes = await readFile(target)
    // A JPEG begins with the byte 0xff; everything else is labelled as PNG.
    const type = bytes[0] === 0xff ? 'jpeg' : 'png'
    await writeFile(target, `data:image/${type};base64,${bytes.toString('base64')}`)
  }
}
