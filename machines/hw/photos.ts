import { BedCamera } from '../cameras/bed-camera'
import { drawBed } from '../cameras/pieces'
import type { CellBox } from '../motion/burn-picture'
import { LOADS } from './bed'
import type { HwMachine } from './hw-machine'

const PHOTO = { width: 2592, height: 1944 }
/** The point of the bed under the lens (mm). */
const UNDER = { x: 300, y: 148 }
/** Heights over the slats between which the infrared light is known (mm). */
const REACH = { low: -60, high: 40 }
const BRIGHTEST = 255
/** What comes in by an open lid. */
const DAYLIGHT = 0.5

/** What the cameras see, and the files that belong to them. */
export class HwPhotos {
  private readonly overview: BedCamera
  readonly files: Record<string, string>

  constructor(private readonly machine: HwMachine) {
    this.overview = new BedCamera({ photo: PHOTO, view: { x: 0, y: 0, ...machine.model.area }, under: UNDER })
    const lines = (camera: BedCamera) =>
      camera
        .spots(REACH.low, REACH.high)
        .map((spot) => spot.join(' '))
        .join('\n')
    this.files = { 'global_calib.json': this.overview.gridFile(), 'global_ir.txt': lines(this.overview) }
  }

  takeOverview(): Promise<Buffer> {
    const { picture, load, top, light, isLidOpen } = this.machine
    const read = (box: CellBox) => drawBed(picture.read(box), box, LOADS[load].pieces)
    return this.overview.photo({ read }, top, Math.max(light / BRIGHTEST, isLidOpen ? DAYLIGHT : 0))
  }
}
