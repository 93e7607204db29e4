import { CLOSE_UP_LENS } from '@/common/camera-lens'
import type { Point } from '@/geometry/points'
import { BedCamera } from '../cameras/bed-camera'
import { drawBed } from '../cameras/pieces'
import { CELL_MICROMETRES, type CellBox } from '../motion/burn-picture'
import { LOADS } from './bed'
import { FULL_LIGHT, type HwMachine } from './hw-machine'

/** Pixels of the photos. */
const OVERVIEW = { width: 2592, height: 1944 }
const CLOSE_UP = { width: 1960, height: 1400 }
/** The point of the bed under the lens (mm). */
const UNDER = { x: 300, y: 148 }
/** Field of the camera at the head, and the way from the laser spot to its middle (mm). */
const VIEW = { x: 0, y: 0, width: 140, height: 100 }
const CLOSE_UP_OFFSET = { x: 125, y: 20 }
/** Farther from the laser spot than this nothing is hidden by the head (mm). */
const HEAD_SIZE = 70
/** Heights over the slats between which the infrared lights are known (mm). */
const REACH = { low: -60, high: 40 }
/** Light that comes in by an open lid, as a share of the brightest. */
const DAYLIGHT = 0.5

const spotFile = (camera: BedCamera) =>
  camera
    .spots(REACH.low, REACH.high)
    .map((spot) => spot.join(' '))
    .join('\n')

/** What the cameras see, and the files that belong to them. */
export class HwPhotos {
  private readonly overview: BedCamera
  private readonly closeUp = new BedCamera({ photo: CLOSE_UP, view: VIEW, lens: CLOSE_UP_LENS })
  readonly files: Record<string, string>

  constructor(private readonly machine: HwMachine) {
    this.overview = new BedCamera({ photo: OVERVIEW, view: { x: 0, y: 0, ...machine.model.area }, under: UNDER })
    this.files = {
      'global_calib.json': this.overview.gridFile(),
      'global_ir.txt': spotFile(this.overview),
      'local_calib.json': this.closeUp.gridFile(),
      'local_ir.txt': spotFile(this.closeUp),
    }
  }

  takeOverview(): Promise<Buffer> {
    const { machine } = this
    const { ridge: y = UNDER.y } = LOADS[machine.load]
    // The light falls askew: where it meets the surface hangs on its height.
    let height = machine.top
    for (let i = 0; i < 5; i++) height = machine.heightAt({ x: this.overview.spotAt(height).x, y })
    const { position } = machine
    const isHidden = Math.hypot(position.x - this.overview.spotAt(height).x, position.y - y) < HEAD_SIZE
    return this.take(this.overview, { x: 0, y: 0 }, machine.infrared.bed && !isHidden ? { height, y } : undefined)
  }

  takeCloseUp(): Promise<Buffer> {
    const { machine } = this
    const corner = {
      x: machine.position.x + CLOSE_UP_OFFSET.x - VIEW.width / 2,
      y: machine.position.y + CLOSE_UP_OFFSET.y - VIEW.height / 2,
    }
    return this.take(
      this.closeUp,
      corner,
      machine.infrared.head ? { height: machine.heightAt(machine.gauge) } : undefined,
    )
  }

  /** `corner` is where the camera's view begins on the bed. */
  private take(camera: BedCamera, corner: Point, spot?: { height: number; y?: number }): Promise<Buffer> {
    const { machine } = this
    const { picture, top, light, isLidOpen } = machine
    const { pieces, isUneven } = LOADS[machine.load]
    const [right, down] = [corner.x, corner.y].map((place) => Math.round((place * 1000) / CELL_MICROMETRES))
    function read(view: CellBox) {
      const left = view.left + right
      const top = view.top + down
      const box = { left, top, right: view.right + right, bottom: view.bottom + down }
      return drawBed(picture.read(box), box, pieces)
    }
    const surface = isUneven ? ({ x, y }: Point) => machine.heightAt({ x: x + corner.x, y: y + corner.y }) : top
    return camera.photo({ read }, surface, Math.max(light / FULL_LIGHT, isLidOpen ? DAYLIGHT : 0), spot)
  }
}
