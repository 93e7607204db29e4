import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { BedCamera, App, Page } from '@lathmere/framework'
import { fillLeft } from './batch-fill/current-fill'
import { ready } from './checks'
import { surfaceHeight } from './focus'
import type { Hw2 } from './info'

/** Millimetres over the slats where nobody has told what lies there: a sheet, or the feeder's belt. */
const UNTOLD = { sheet: 3, feeder: -40 }

export const heightOnPhoto = (page: Page): number =>
  surfaceHeight(page) ?? (page.mode === MODE.LASER_CONVEYOR_FEEDER ? UNTOLD.feeder : UNTOLD.sheet)

/** Lays a photo straight of the camera over the bed, or of that on the head. */
export async function straightenPhoto(
  { files, kit }: App,
  photo: string,
  grid: string,
  height: number,
  isCloseUp = false,
): Promise<string> {
  // The photo's other files lie beside it.
  const gridFile = photo.replace(/\.\w+$/, '-grid.json')
  await files.write(gridFile, grid)
  const { cx, cy } = JSON.parse(grid)
  return kit.correct_HW2(photo, gridFile, height, cx, cy, isCloseUp)
}

export const CAMERA: BedCamera<Hw2> = {
  checks: [...ready, fillLeft],
  take: async ({ driver }, request) => ({
    photo: await driver!.photo('bed', request),
    grid: await driver!.cameraFile('global_calib.json'),
  }),
  height: heightOnPhoto,
  straighten: straightenPhoto,
}
