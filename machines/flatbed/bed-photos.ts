import { BedCamera } from '../cameras/bed-camera'
import { drawBed } from '../cameras/pieces'
import type { CellBox } from '../motion/burn-picture'
import type { FlatbedMachine } from './flatbed-machine'

const PHOTO = { width: 2592, height: 1944 }

/** Photos of the camera over the bed, and the grid that lays them straight. */
export class BedPhotos {
  private readonly camera: BedCamera
  private readonly builtGrid: string
  grid: string

  constructor(private readonly machine: FlatbedMachine) {
    const { area, camera } = machine.model
    this.camera = new BedCamera({ photo: PHOTO, view: { x: 0, y: 0, ...area }, under: camera.under })
    this.builtGrid = this.camera.gridFile()
    this.grid = this.builtGrid
  }

  restoreGrid() {
    this.grid = this.builtGrid
  }

  take(): Promise<Buffer> {
    const { picture, pieces, thickness, model } = this.machine
    const read = (box: CellBox) => {
      const seen = drawBed(picture.read(box), box, pieces)
      return model.camera.isTurned ? seen.reverse() : seen
    }
    return this.camera.photo({ read }, thickness)
  }
}
