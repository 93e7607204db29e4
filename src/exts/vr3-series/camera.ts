import { busy, connected, type BedCamera } from '@lathmere/framework'
import { resting } from './checks'
import type { Vr3 } from './info'

const QUALITY = 95

/** A photo's other files lie beside it. */
const beside = (photo: string, end: string) => photo.replace(/\.\w+$/, end)

export const CAMERA: BedCamera<Vr3> = {
  checks: [connected, ...resting, busy],
  advice: {
    name: 'hideCaptureGroupGuide',
    title: 'device.modal.tip',
    content: 'device.qx402.positioning_photo_tip',
    yes: 'device.qx402.continue_take_phone',
  },
  async take({ driver }, request) {
    const photo = await driver!.photo(request)
    return { photo, grid: await driver!.photoGrid('global_calib') }
  },
  // The head carries the camera: in focus it is always as far from the material.
  height: () => 0,
  async straighten({ files, kit }, photo, grid) {
    const jsonPath = beside(photo, '-grid.json')
    await files.write(jsonPath, grid)
    return kit.correctImage({ imagePath: photo, calibPath: beside(photo, '-straight.jpg'), jsonPath, QUALITY })
  },
}
