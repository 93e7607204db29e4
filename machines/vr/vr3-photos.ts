import { BedCamera } from '../cameras/bed-camera'
import type { Vr3Machine } from './vr3-machine'

const PHOTO = { width: 2592, height: 1944 }
/** The camera rides with the head: on material in focus it sees what its grid was measured on (mm). */
const PLATE_HEIGHT = 3
/** Farther from the focus, the infrared spot falls beside the picture (mm). */
const REACH = 15
const BRIGHTEST = 255
/** Brightness of a photo without the fill light, as a share of the brightest. */
const DAYLIGHT = 0.4

/** Photos of the camera at the head, and the files that belong to them. */
export class Vr3Photos {
  private readonly camera: BedCamera
  readonly files: Record<string, string>

  constructor(private readonly machine: Vr3Machine) {
    this.camera = new BedCamera({ photo: PHOTO, view: { x: 0, y: 0, ...machine.model.area } })
    this.files = {
      'global_calib.json': this.camera.gridFile(),
      'global_ir.json': JSON.stringify(this.camera.spots(-REACH, REACH)),
    }
  }

  take(): Promise<Buffer> {
    const { picture, lights, thickness, height, model, settings } = this.machine
    /** Way that the head has to rise to be sharp (mm). */
    const way = thickness + model.head.rest - height.place
    const isDark = !lights.fill && lights.exposure > 0 && !lights.hasInfrared
    const seen = way + Number(settings.globalOffsetZ)
    if (isDark) return this.camera.spotPhoto(Math.abs(seen) <= REACH ? seen : undefined)
    return this.camera.photo(picture, PLATE_HEIGHT + way, DAYLIGHT + (1 - DAYLIGHT) * (lights.fill / BRIGHTEST))
  }
}
