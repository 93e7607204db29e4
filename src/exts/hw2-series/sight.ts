import { sleep } from '@lathmere/common'
import type { Calls, Request } from '@lathmere/framework'
import type { HTTP } from './http-api'
import type { Hw2 } from './info'

/** One camera hangs over the bed, one on the head. */
export type CameraName = 'bed' | 'head'

/**
 * How the lights shine: as the user likes it; bright, for photos; with the spot that shows where the head measures, or
 * with that alone.
 */
export type Shine = 'usual' | 'bright' | 'pointing' | 'dark'

/** How a connected machine sees what lies in it. Afterwards its lights are as they were, whatever came of it. */
export interface Sight {
  /** Sets how the lights shine while it looks at nothing. */
  shine(shine: Shine): Promise<unknown>
  photo(camera: CameraName, request?: Request): Promise<Blob>
  /** Takes a photo in the dark, with the infrared spot by which a distance can be read. */
  spotPhoto(camera: CameraName): Promise<Blob>
  /** Texts by which photos are read; the machine is asked once for each. */
  cameraFile(name: string): Promise<string>
  /** How high lies what is under the probe on the head, in millimetres over the slats. */
  probe(): Promise<number>
}

/** The numbers of the infrared lights. */
const INDEX = { head: 1, bed: 2 }
const BRIGHTEST = 255
/** Milliseconds until the probe's light is steady. */
const SETTLING = 100

const EXPOSURES = { bed: { spot: 80, usual: 100, bright: 1000 }, head: { spot: 100, usual: 150, bright: 500 } }

export function createSight(machine: Hw2, calls: Calls<typeof HTTP>): Sight {
  const requests = {
    bed: { photo: calls.photo, setExposure: calls.setExposure },
    head: { photo: calls.closeUp, setExposure: calls.setCloseUpExposure },
  }
  const setLight = (value: number) => calls.setLight({ data: { value } })
  const setInfrared = (camera: CameraName, isOn: boolean) =>
    calls.setInfrared({ data: { action: isOn ? 'on' : 'off', index: INDEX[camera] } })

  let resting: Shine = 'usual'
  async function rest(): Promise<void> {
    const { info, host } = machine
    const light = { bright: BRIGHTEST, dark: 0 }[resting as string] ?? info.fillLightBrightness ?? 0
    const isPointing = resting === 'pointing' || resting === 'dark'
    const changes = [setLight(light), setInfrared('head', isPointing), setInfrared('bed', false)]
    for (const change of await Promise.allSettled(changes))
      if (change.status === 'rejected') host.log.warn('a light was not set back', change.reason)
  }

  async function lit<T>(light: number, infrared: CameraName | undefined, task: () => Promise<T>): Promise<T> {
    // The light would only flicker between the points of a surface.
    if (resting === 'dark' && infrared === 'head') return task()
    try {
      await Promise.all([setLight(light), infrared && setInfrared(infrared, true)])
      return await task()
    } finally {
      await rest()
    }
  }

  async function take(camera: CameraName, exposure: number, request?: Request): Promise<Blob> {
    const { photo, setExposure } = requests[camera]
    await setExposure({ data: { value: exposure } })
    return photo(request)
  }

  const files = new Map<string, Promise<string>>()

  return {
    shine(shine) {
      resting = shine
      return rest()
    },
    photo(camera, request) {
      const { usual, bright } = EXPOSURES[camera]
      return lit(BRIGHTEST, undefined, () => take(camera, machine.info.isExposureIncrease ? bright : usual, request))
    },
    spotPhoto: (camera) => lit(0, camera, () => take(camera, EXPOSURES[camera].spot)),
    cameraFile(name) {
      const asked = files.get(name) ?? calls.cameraFile({ params: { filename: name } })
      files.set(name, asked)
      asked.catch(() => files.delete(name))
      return asked
    },
    probe: () =>
      lit(0, 'head', async () => {
        await sleep(SETTLING)
        return calls.distance()
      }),
  }
}
