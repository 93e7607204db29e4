import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { passChecks, readPicture, Refused, tellProgress } from '@lathmere/framework'
import { shallowReactive } from 'vue'
import { toBed } from './areas'
import { heightOnPhoto, straightenPhoto } from './camera'
import { fillLeft, forgetFill } from './batch-fill/current-fill'
import { readyToDrive } from './checks'
import { HEAD } from './config'
import type { Hw2, Point } from './info'
import { CLOSE_UP, closeUpMarker } from './markers'

/** The veil over the rest of the bed, from which a close-up stands out. */
export const VEIL = { boundColor: 0, boundAlpha: 0.35 }

/** A close-up of a place on the page, by the corner of its frame. */
interface CloseUp {
  readonly machine: Hw2
  readonly mode: string
  readonly corner: Point
  readonly photo: string
  readonly grid: string
  /** Height of its material when it was laid under the design (mm). */
  height?: number
  /** Whether the bed was photographed since. It isn't shown any more, but can be taken anew in its place. */
  readonly isOutdated?: boolean
}
/** The last one on each page. */
const closeUps = shallowReactive(new Map<string, CloseUp>())

/** The close-up on the open page, if there is one. */
export function closeUpOf(machine: Hw2): CloseUp | undefined {
  const { pageId, page } = machine.app.editor
  const closeUp = closeUps.get(pageId)
  return closeUp?.machine === machine && closeUp.mode === page.mode ? closeUp : undefined
}

/** Place of the head from which its camera looks at this one. */
export const headOver = ({ x, y }: Point): Point => ({ x: x - HEAD.camera.x, y: y - HEAD.camera.y })

async function photographPlace(machine: Hw2, corner: Point): Promise<void> {
  const { driver, app } = machine
  const { pageId, page } = app.editor
  const { mode } = page
  const { width = 0, height = 0 } = closeUpMarker(mode)
  const middle = { x: corner.x + width / 2, y: corner.y + height / 2 }
  const photo = `camera/close-up-${pageId}.jpg`
  try {
    const taken = await tellProgress(machine, async (request) => {
      await driver!.driveHead(headOver(toBed({ mode }, middle)))
      return driver!.photo('head', request)
    })
    await app.files.write(photo, taken)
  } finally {
    void driver!.driveHome().catch((error) => app.log.warn('the head did not drive home', error))
  }
  closeUps.set(pageId, { machine, mode, corner, photo, grid: await driver!.cameraFile('local_calib.json') })
  await layCloseUp(machine)
}

/**
 * Lays the close-up over the photo of the bed, as high as its material lies now. Until that changes, others may lie in
 * its place.
 */
export async function layCloseUp(machine: Hw2): Promise<void> {
  const { app } = machine
  const closeUp = closeUpOf(machine)
  if (!closeUp || closeUp.isOutdated) return
  const height = heightOnPhoto(app.editor.page)
  if (closeUp.height === height && app.editor.hasCloseUp) return
  const { mode, corner, photo, grid } = closeUp
  const path = await straightenPhoto(app, app.files.getPath(photo), grid, height, true)
  const picture = await readPicture(await app.files.readBlob(path))
  if (closeUpOf(machine) !== closeUp || heightOnPhoto(app.editor.page) !== height) return
  closeUp.height = height
  const turned = mode === MODE.LASER_CYLINDER && { x: corner.x + CLOSE_UP.height, angle: 90 }
  forgetFill(machine)
  app.editor.layCloseUp(picture, { ...CLOSE_UP, ...corner, ...turned, ...VEIL })
}

/** Removes a close-up of another mode, in which the page shows another part of the bed. */
export function dropStrayCloseUp(machine: Hw2): void {
  const { pageId, page, layCloseUp } = machine.app.editor
  const closeUp = closeUps.get(pageId)
  if (!closeUp || closeUp.mode === page.mode) return
  forgetFill(machine)
  closeUps.delete(pageId)
  layCloseUp()
}

/** Removes the close-ups of all pages: a new photo of the bed may show something else in their place. */
export function outdateCloseUps(machine: Hw2): void {
  for (const [pageId, closeUp] of closeUps)
    if (closeUp.machine === machine) closeUps.set(pageId, { ...closeUp, isOutdated: true })
  machine.app.editor.removeCloseUps()
}

/** Takes a close-up at a place that the user chooses, or at the last one. The user is told what came of it. */
export async function takeCloseUp(machine: Hw2, { isRenewal = false } = {}): Promise<void> {
  const { app, link, driver } = machine
  const { corner: last } = closeUpOf(machine) ?? {}
  if (isRenewal && !last) return
  try {
    await passChecks(machine, [...readyToDrive, fillLeft])
    const marker = closeUpMarker(machine.app.editor.page.mode)
    const hint = 'ipad.editor.select_take_local_img'
    const corner = isRenewal ? last : await app.editor.markPlace(hint, link!.closed, marker)
    if (!corner) return
    await photographPlace(machine, corner)
    app.show({ key: 'device.status.take_picture_success', type: 'success', pages: ['editor'] })
  } catch (error) {
    if (error instanceof Refused) return
    app.log.error('no close-up was taken', error)
    // A machine that is lost meanwhile is told anyway.
    if (machine.driver === driver)
      app.show({ key: 'device.status.take_picture_fail', type: 'error', pages: ['editor'] })
  }
}
