/*
 * Turns the page's calls about bed photos into jobs for the kit's processes: straightening,
 * calibrating, measuring the infrared spot and stitching. Page paths are resolved through `paths`
 * before a job sees them, and the name of a new photo goes back as a page path. Corrected and
 * calibrated photos are written through `replaceWith`, which hands the job the name to write to.
 * The stitching call alone is wrapped in `planned`; elsewhere a failing job rejects the call.
 */
import { readFileSync } from 'node:fs'
import { CLOSE_UP_LENS } from '@/common/camera-lens'
import type { KitMethods } from '@/common/kit-calls'
import { replaceWith } from '../../files/replace-file'
import type { BedPhotoRequest } from '../../kit/cameras/correct'
import { planned, type Kit } from './kit'

/** Photos of a machine's bed. */
export function cameraMethods({ processes, paths }: Kit) {
  async function correct(target: string, request: Omit<BedPhotoRequest, 'target'>): Promise<string> {
    const photo = paths.read(request.photo)
    const file = paths.write(target)
    // The resolved `photo` must follow the spread, or the page's own path in `request` would win.
    // The inner `target` is the name given by `replaceWith`, not the page path of the outer one.
    await replaceWith(file, (target) => processes.run('correctBedPhoto', { ...request, photo, target }))
    return paths.page(file)
  }

  // For the calls that name a grid or spot file: the job gets the text, so a file that cannot be
  // read fails here before any process is asked.
  const readText = (path: string) => readFileSync(paths.read(path), 'utf8')

  return {
    correct_NL1: (photo, grid, thickness) =>
      correct(pathBeside(photo, 'corrected'), { photo, grid, thickness, size: { width: 1600, height: 1200 } }),
    correct_hw1: (photo, grid, thickness, column, row) =>
      correct(pathBeside(photo, 'corrected'), {
        photo,
        grid,
        thickness,
        column,
        row,
        size: { width: 1960, height: 1160 },
      }),
    async correct_HW2(photo, gridFile, thickness, column, row, isLocal) {
      // Only the close view brings its own lens and cell size; for the whole bed both fields are
      // absent from the request rather than undefined.
      const view = isLocal
        ? { size: { width: 2800, height: 2000 }, cellPixels: 200, lens: CLOSE_UP_LENS }
        : { size: { width: 2440, height: 1220 } }
      const grid = readText(gridFile)
      return correct(pathBeside(photo, 'corrected'), { photo, grid, thickness, column, row, ...view })
    },
    // Here the page names the target itself. A quality of 0 is kept, since only null and undefined
    // become 80.
    correct_qx402: async (photo, target, gridFile, quality) =>
      correct(target, {
        // What the page leaves out arrives as null.
        photo,
        grid: readText(gridFile),
        quality: quality ?? 80,
        size: { width: 2200, height: 2200 },
        cellPixels: 100,
      }),
    async apply_second_calib(photo, grid) {
      const source = paths.read(photo)
      const file = paths.write(pathBeside(photo, 'calibrated'))
      // The job's answer is needed outside the callback, while its picture goes to the file; this
      // variable carries the points out.
      let points = ''
      await replaceWith(file, async (target) => {
        points = await processes.run('calibrateCamera', source, target, grid)
      })
      return { newFilePath: paths.page(file), points }
    },
    async measurement(photo, gridFile, spotFile, isCloseUp) {
      const files = { photo: paths.read(photo), spots: readText(spotFile), grid: readText(gridFile) }
      const measured = await processes.run('measureSpot', { ...files, isCloseUp })
      if (!measured) throw new Error('no infrared spot is seen')
      return JSON.stringify(measured)
    },
    async measurement_qx402(photo, spotFile) {
      const measured = await processes.run('measureSpot', { photo: paths.read(photo), spots: readText(spotFile) })
      // A spot that is not seen is an ordinary answer here, whereas `measurement` throws.
      return measured ? JSON.stringify({ measure_z: measured.z }) : 'NON'
    },

    FullImageSync: ({ string_image_path, string_save_path, step_arr, ratio }) =>
      planned(() => {
        const [across, down] = step_arr.split(',').map(Number)
        // Semicolons part rows and commas part pictures: "a.png,b.png;,c.png" gives [a, b] and
        // ['', c]. The empty entry is not resolved as a path, but stays so that c keeps its
        // column.
        return processes.run('stitchPictures', {
          rows: string_image_path
            .split(';')
            .map((row: string) => row.split(',').map((path) => path && paths.read(path))),
          target: paths.write(string_save_path),
          steps: [across, down],
          ratio: Number(ratio),
        })
      }),
  } satisfies Partial<KitMethods>
}

/**
 * Swaps the last extension: "bed/shot.jpg" becomes "bed/shot-corrected.png". A name without an
 * extension just gets the ending.
 */
const pathBeside = (photo: string, what: string) => `${photo.replace(/\.\w+$/, '')}-${what}.png`
