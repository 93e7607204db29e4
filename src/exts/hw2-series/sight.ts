import { sleep } from '@lathmere/common'
import type { Request } from '@lathmere/framework'
import type { Hw2Session } from './session'

/** One camera hangs over the bed, one on the head. */
type CameraName = 'bed' | 'head'

/**
 * Manners in which the lights shine: as the user likes it; bright, for photos; with the spot that shows where the head
 * measures, or with that alone.
 */
export type Shine = 'usual' | 'bright' | 'pointing' | 'dark'

/** The cameras, lights and probe of a connected machine. Its lights are set back afterwards, whatever came of it. */
export interface Sight {
  /** Sets how the lights shine while it looks at nothing. */
  shine(shine: Shine): Promise<unknown>
  photo(camera: CameraName, request?: Request): Promise<Blob>
  /** Takes a photo in the dark, with the infrared spot by which a distance can be read. */
  spotPhoto(camera: CameraName): Promise<Blob>
  /** Texts by which photos are read; the machine is asked once for each. */
  cameraFile(name: string): Promise<string>
  /** Measures the height of what lies under the probe on the head (mm over the slats). */
  probe(): Promise<number>
}

/** The numbers of the infrared lights. */
const INDEX = { head: 1, bed: 2 }
const BRIGHTEST = 255
/** Milliseconds until the probe's light is steady. */
const SETTLING_MS = 100

const EXPOSURES = { bed: { spot: 80, usual: 100, bright: 1000 }, head: { spot: 100, usual: 150, bright: 500 } }

const setLight = ({ calls }: Hw2Session, value: number) => calls.setLight({ data: { value } })
const setInfrared = ({ calls }: Hw2Session, camera: CameraName, isOn: boolean) =>
  calls.setInfrared({ data: { action: isOn ? 'on' : 'off', index: INDEX[camera] } })

async function restoreLights(session: Hw2Session): Promise<void> {
  const { machine, restingShine } = session
  const { info, app } = machine
  const light = { bright: BRIGHTEST, dark: 0 }[restingShine as string] ?? info.fillLightBrightness ?? 0
  const isPointing = restingShine === 'pointing' || restingShine === 'dark'
  const changes = [
    setLight(session, light),
    setInfrared(session, 'head', isPointing),
    setInfrared(session, 'bed', false),
  ]
  for (const change of await Promise.allSettled(changes))
    if (change.status === 'rejected') app.log.warn('a light was not set back', change.reason)
}

export function setShine(session: Hw2Session, shine: Shine): Promise<void> {
  session.restingShine = shine
  return restoreLights(session)
}

/** Does a task in this light, and with the infrared spot of a camera if one is named. */
async function whileLit<T>(
  session: Hw2Session,
  light: number,
  infrared: CameraName | undefined,
  task: () => Promise<T>,
): Promise<T> {
  // The light would only flicker between the points of a surface.
  if (session.restingShine === 'dark' && infrared === 'head') return task()
  try {
    await Promise.all([setLight(session, light), infrared && setInfrared(session, infrared, true)])
    return await task()
  } finally {
    await restoreLights(session)
  }
}

async function takePhoto({ calls }: Hw2Session, camera: CameraName, exposure: number, request?: Request) {
  const data = { value: exposure }
  if (camera === 'head') {
    await calls.setCloseUpExposure({ data })
    return calls.closeUp(request)
  }
  await calls.setExposure({ data })
  return calls.photo(request)
}

export function photograph(session: Hw2Session, camera: CameraName, request?: Request): Promise<Blob> {
  const { usual, bright } = EXPOSURES[camera]
  return whileLit(session, BRIGHTEST, undefined, () =>
    takePhoto(session, camera, session.machine.info.isExposureIncrease ? bright : usual, request),
  )
}

export const photographSpot = (session: Hw2Session, camera: CameraName): Promise<Blob> =>
  whileLit(session, 0, camera, () => takePhoto(session, camera, EXPOSURES[camera].spot))

async function askForCameraFile({ calls }: Hw2Session, name: string): Promise<string> {
  const text = await calls.cameraFile({ params: { filename: name } })
  const isWhole = name !== 'global_calib.json' || ['image_src_w', 'image_src_h'].every((size) => text.includes(size))
  if (!isWhole) throw new Error('the file of the camera over the bed lacks the size of its photos')
  return text
}

export function readCameraFile(session: Hw2Session, name: string): Promise<string> {
  const { cameraFiles } = session
  const asked = cameraFiles.get(name) ?? askForCameraFile(session, name)
  cameraFiles.set(name, asked)
  asked.catch(() => cameraFiles.delete(name))
  return asked
}

export const probeHeight = (session: Hw2Session): Promise<number> =>
  whileLit(session, 0, 'head', async () => {
    await sleep(SETTLING_MS)
    return session.calls.distance()
  })
