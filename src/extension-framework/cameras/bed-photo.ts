import { PROCESSING_MODE } from '@/common/enums'
import { passChecks, Refused, type Check } from '../checks/checks'
import { onlyLatest } from '@/common/only-latest'
import type { Page } from '../job/job'
import type { App, Question } from '../machine/app'
import type { Request } from '../machine/link'
import { isFraming, isWorking, pageAbout, type Machine } from '../machine/machine'

/** Camera by which a model's machines see their bed. */
export interface BedCamera<M extends Machine = Machine> {
  /** Checks before a photo is taken. */
  readonly checks: readonly Check<M>[]
  /** Advice for a good photo. The user reads it once; that he has is kept under its name. */
  readonly advice?: Question & { readonly name: string }
  /** A photo as the camera sees it, and the text of the grid by which it is laid straight. */
  take(machine: M, request: Request): Promise<{ photo: Blob; grid: string }>
  /** The height of what lies on the bed, in millimetres, as the page has it. */
  height(page: Page): number
  /** Lays a photo straight, as seen from above. From the path of one picture to that of the other. */
  straighten(app: App, photo: string, grid: string, height: number): Promise<string>
}

interface BedPhoto {
  readonly number: number
  readonly path: string
  readonly grid: string
}

/** The last photo of each machine, as it was taken: another height, or another page, needs no new one. */
const photos = new WeakMap<Machine, BedPhoto>()
const files = new WeakMap<Machine, string>()
let fileCount = 0
/** Photo that was laid last under the design of each canvas, or is on its way there. */
const laid = new WeakMap<object, { readonly about: string; isThere?: boolean }>()

const taking = onlyLatest()
const straightening = onlyLatest()
let newest = 0
/** Whose photo is under way. */
let current: Machine | undefined
/** A page on which it failed does not ask again by itself. */
const tried = new WeakMap<Machine, object>()

const PROGRESS = 'device.status.taking_picture'
const EDITOR = 'editor'

/** The canvas, while the user designs for this machine. */
const canvasOf = (machine: Machine) => {
  const { editor, router } = machine.app
  return editor.machine === machine && router.currentRoute.value.name === EDITOR ? editor.canvas : undefined
}

const isAtWork = (machine: Machine) => isWorking(machine) || isFraming(machine)

/** No single height is that of a curved surface: a photo would show hardly anything in its place. */
const isOnHill = ({ app }: Machine) => app.editor.page.mode === PROCESSING_MODE.CURVE_PROCESS

export async function readPicture(blob: Blob): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = URL.createObjectURL(blob)
  try {
    await picture.decode()
    return picture
  } finally {
    URL.revokeObjectURL(picture.src)
  }
}

/** The user sees how much of a photo is there. */
export async function tellProgress<T>({ app }: Machine, take: (request: Request) => Promise<T>): Promise<T> {
  let hide: (() => void) | undefined
  const onDownloadProgress = ({ loaded, total }: { loaded: number; total?: number }) => {
    const values = { percent: total ? Math.floor((loaded / total) * 100) : 0 }
    hide = app.show({ key: PROGRESS, values })
  }
  try {
    onDownloadProgress({ loaded: 0 })
    return await take({ onDownloadProgress })
  } finally {
    hide?.()
  }
}

async function keepPhoto(machine: Machine, number: number, signal: AbortSignal): Promise<void> {
  const { app, model, link } = machine
  const ends = AbortSignal.any([signal, link!.closed])
  const { photo, grid } = await tellProgress(machine, (request) =>
    model.camera!.take(machine, { ...request, signal: ends }),
  )
  const path = files.get(machine) ?? `camera/${model.id}-${++fileCount}.jpg`
  files.set(machine, path)
  await app.files.write(path, photo)
  signal.throwIfAborted()
  photos.set(machine, { number, path, grid })
  model.on?.photographed?.(machine)
}

/**
 * Takes one photo at a time, whatever the machine: a newer one ends the one before. The user is told what came of it.
 */
async function photographBed<T>(machine: Machine, page: string, use: () => Promise<T>): Promise<T | undefined> {
  const { app, model } = machine
  const own = ++newest
  current = machine
  try {
    await passChecks(machine, model.camera!.checks)
    await taking.run((signal) => keepPhoto(machine, own, signal))
    const result = await use()
    app.show({ key: 'device.status.take_picture_success', type: 'success', pages: [page] })
    return result
  } catch (error) {
    if (error instanceof Refused || own !== newest) return undefined
    app.log.error('the bed was not photographed', error)
    // A machine that is lost meanwhile is told anyway.
    const href = pageAbout(machine, 'pictureFaq')
    const link = href ? { labelI18nKey: 'canvas.message.learn_more', href } : undefined
    if (machine.driver) app.show({ key: 'device.status.take_picture_fail', type: 'error', link, pages: [page] })
    return undefined
  } finally {
    if (own === newest) current = undefined
  }
}

/** Has the machine photograph its bed, and lays the picture under the design. Answers whether there is a new one. */
export async function takeBedPhoto(machine: Machine): Promise<boolean> {
  if (!machine.model.camera) return false
  const canvas = canvasOf(machine)
  if (canvas) tried.set(machine, canvas)
  return !!(await photographBed(machine, EDITOR, async () => {
    await layBedPhoto(machine, { showsAnew: true })
    return true
  }))
}

/** The user himself asks for a photo. */
export async function refreshBedPhoto(machine: Machine): Promise<void> {
  const { advice } = machine.model.camera ?? {}
  if (advice && machine.driver && localStorage.getItem(advice.name) !== 'true') {
    if ((await machine.app.ask(advice)) !== 'yes') return
    localStorage.setItem(advice.name, 'true')
  }
  await takeBedPhoto(machine)
}

/** A new picture of the bed, seen from above with material as high as in this form, for another page of this name. */
export const takeBedPicture = (machine: Machine, about: Page, page: string): Promise<Blob | undefined> =>
  photographBed(machine, page, async () => {
    const path = await straightenPhoto(machine, photos.get(machine)!, machine.model.camera!.height(about))
    return machine.app.files.readBlob(path)
  })

const straightenPhoto = ({ app, model }: Machine, { path, grid }: BedPhoto, height: number) =>
  model.camera!.straighten(app, app.files.getPath(path), grid, height)

/** The picture of the bed under the open page, as a file; nothing without a photo. */
export async function bedPicture(machine: Machine): Promise<string | undefined> {
  const photo = photos.get(machine)
  return photo && straightenPhoto(machine, photo, machine.model.camera!.height(machine.app.editor.page))
}

/** Lays the last photo under the open page, as high as its material lies now. */
export async function layBedPhoto(machine: Machine, { showsAnew = false } = {}): Promise<void> {
  const { app, model, info } = machine
  const { camera } = model
  const photo = photos.get(machine)
  const canvas = canvasOf(machine)
  if (!camera || !canvas) return
  if (isOnHill(machine)) {
    straightening.end()
    if (laid.delete(canvas)) app.editor.removePhoto()
    return
  }
  if (!photo) return
  const page = machine.app.editor.page
  const height = camera.height(page)
  const about = [app.editor.pageId, photo.number, page.mode, height].join()
  const last = laid.get(canvas)
  if (last?.about === about && (!last.isThere || app.editor.hasPhoto)) return
  const own = { about, isThere: false }
  laid.set(canvas, own)
  try {
    await straightening.run(async (signal) => {
      const path = await straightenPhoto(machine, photo, height)
      const picture = await readPicture(await app.files.readBlob(path))
      signal.throwIfAborted()
      if (canvasOf(machine) !== canvas) throw new Error('the page is not open any more')
      app.editor.layPhoto(picture, model.area(info, page), showsAnew)
      own.isThere = true
    })
  } catch (error) {
    // What was overtaken, by another height or by another page, is no failure.
    if (laid.get(canvas) !== own) return
    laid.delete(canvas)
    if (canvasOf(machine) === canvas) throw error
  }
}

/** Another page, mode or height: the photo follows. A machine that has none yet takes one. */
export async function followBed(machine: Machine): Promise<void> {
  const canvas = canvasOf(machine)
  if (!canvas) return
  if (!photos.has(machine) && !isOnHill(machine)) {
    if (machine.driver && !isAtWork(machine) && tried.get(machine) !== canvas) await takeBedPhoto(machine)
    return
  }
  await layBedPhoto(machine).catch((error) => machine.app.log.error('the photo does not follow', error))
}

/** The next page gets a new one. */
function forgetPhoto(machine: Machine): void {
  photos.delete(machine)
  tried.delete(machine)
}

/** What lay there before may be gone. A machine at work is asked when it has ended; until then the last photo stays. */
export async function renewBedPhoto(machine: Machine): Promise<void> {
  if (current === machine) return
  if (canvasOf(machine) && !isAtWork(machine) && !isOnHill(machine)) {
    await takeBedPhoto(machine)
    return
  }
  await followBed(machine)
  forgetPhoto(machine)
}

/** Something else may lie on the bed: the user is asked for a new photo, or gets one with the next page. */
export function outdateBedPhoto(machine: Machine): void {
  const { app } = machine
  if (!canvasOf(machine) || isOnHill(machine)) return forgetPhoto(machine)
  const link = { labelI18nKey: 'device.status.immediately_refresh', onClick: () => void takeBedPhoto(machine) }
  app.show({ key: 'device.status.manual_picture', options: { duration: 5000 }, link, pages: [EDITOR] })
}
