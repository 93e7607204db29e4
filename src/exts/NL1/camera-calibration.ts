import { cameraMarks } from './calibration-programs'
import { BED } from './config'
import { distancesOf } from './distances'
import type { CameraCalibration } from './info'
import type { Nl1Session } from './session'

const PHOTO = 'camera/NL1-calibration.jpg'
const PRINT = { picture: 'task/current-bg.png', place: 'task/ajust-data.json' }
/** Across a photo that was laid straight. */
const PIXELS = 1600
/** The way from the bed's edge to where the blade's area begins, in millimetres. */
const BLADE_START = 35

/** Part of the driver that calibrates a camera which was pushed, and finds prints on the bed. */
export function cameraCalibrationOf({ machine, calls }: Nl1Session): CameraCalibration {
  const { files, kit } = machine.app

  async function takePhoto() {
    const { photo, grid } = await machine.driver!.photo({})
    await files.write(PHOTO, photo)
    return [files.getPath(PHOTO), grid] as const
  }

  return {
    async burnCameraMarks() {
      const program = cameraMarks(Number(machine.info.power))
      if (!program) throw new Error(`no marks are known for a laser of ${String(machine.info.power)} W`)
      await machine.driver!.sendTest(program, 'Laser')
    },
    async findCameraMarks() {
      const { newFilePath: picture, points: grid } = await kit.apply_second_calib(...(await takePhoto()))
      return { picture, grid }
    },
    keepGrid: (grid) => calls.keepGrid({ data: grid }),
    async findPrint({ width, height }) {
      const { surface } = distancesOf({ mode: 'PRINTER_KNIFE_CUT', form: {} })
      await files.copy(await kit.correct_NL1(...(await takePhoto()), surface), PRINT.picture)
      const { outputJson = '{}' } = await kit.printCutJson({ inputDir: PRINT.picture, outputFile: PRINT.place })
      const [angle, x, y] = ['angle', 'cx', 'cy'].map((name) => Number(JSON.parse(outputJson)[name] ?? 0))
      if (x < 0 || !(angle || x || y)) throw new Error('no print is seen on the bed')
      const pixel = BED.width / PIXELS
      return { angle, x: x * pixel - width / 2 - BLADE_START, y: y * pixel - height / 2 }
    },
  }
}
