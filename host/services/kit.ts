import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { KitAnswer, KitMethods } from '@/common/kit-calls'
import type { CreateService, HostContext } from '../bridge/service'
import { JobError } from '../kit/manifest'
import { KitThreads } from '../kit/threads'
import type { PictureRequest } from '../kit/pictures'

/** The algorithm kit: pictures and prepared jobs in, programs, times and toolpaths out. */
export const createKitService: CreateService = (context) => {
  const threads = new KitThreads(join(import.meta.dirname, 'kit-worker.js'))
  const paths = new KitPaths(context)

  return {
    name: 'qwasm',
    methods: {
      ...Object.fromEntries(WITHOUT_CALLER.map((name) => [name, () => unsupported])),

      async genGCode(inputDir, outputFile, funcName, manifestName) {
        if (funcName !== 'genGCodeSync') return unsupported
        const output = paths.write(outputFile)
        // A program of the job before must not stand in for this one, whatever happens next.
        rmSync(output, { force: true })
        return planned(async () => {
          const request = { inputDir: paths.read(inputDir), outputFile: output, manifestName: plainName(manifestName) }
          const gcode = await threads.run('generateGcode', request).catch((error) => {
            rmSync(`${output}.part`, { force: true })
            throw error
          })
          return { gcode: context.pagePath(gcode) }
        })
      },
      genGCodeCancel(outputFile) {
        const output = outputFile && paths.write(outputFile)
        return threads.cancel('generateGcode', output ? (request) => request.outputFile === output : undefined)
      },

      estimatedTime: (path) => planned(async () => ({ time: await threads.run('estimateTime', paths.read(path)) })),

      async genGcodeToPoints(path) {
        const program = paths.read(path)
        const name = createHash('md5').update(program).digest('hex')
        const prefix = join(context.folders.temp, 'toolpath', name, 'points-')
        const fileCount = await threads.run('writePointFiles', program, prefix)
        return { pointPathPre: context.pagePath(prefix), fileCount }
      },

      async process_path(path, tolerance) {
        return context.pagePath(await threads.run('closeDrawing', paths.write(path), Number(tolerance) || 0))
      },
      DilatePathSync: (source, distance, target) =>
        planned(() => threads.run('dilateDrawing', paths.read(source), Number(distance), paths.write(target))),
      checkBreakPointCreate: checkTabs,
      CheckUnbreakSync: ({ inputDir, JsonName }) => checkTabs(inputDir, JsonName),

      svgJsonToPng: (list, folder) => planned(() => threads.run('svgListToPng', paths.read(list), paths.write(folder))),

      imageCv: (request) => planned(() => threads.run('convertPicture', pictureRequest(request))),
      ditherCv: (request) => planned(() => threads.run('convertPicture', pictureRequest(request, request.mode))),

      GenSurfaceSync: (request) => planned(async () => ({ ResultJson: await threads.run('surfaceGrid', request) })),
      GenCylSurfaceSync: ({ measureJson, surfJson, cylJson }) =>
        planned(() =>
          threads.run('fitCylinder', {
            measureJson: paths.read(measureJson),
            surfJson: paths.write(surfJson),
            cylJson: paths.write(cylJson),
          }),
        ),
      GenerateUnfoldedViewSync: ({ dst_cyl_file, top_view_file, unfolded_view_file, border_box_file }) =>
        planned(() =>
          threads.run('drawCylinder', {
            dst_cyl_file: paths.read(dst_cyl_file),
            top_view_file: paths.write(top_view_file),
            unfolded_view_file: paths.write(unfolded_view_file),
            border_box_file: paths.write(border_box_file),
          }),
        ),
      FullImageSync: ({ string_image_path, string_save_path, step_arr, ratio }) =>
        planned(() => {
          const [across, down] = step_arr.split(',').map(Number)
          return threads.run('stitchPictures', {
            rows: string_image_path.split(';').map((row: string) => row.split(',').map((path) => paths.read(path))),
            target: paths.write(string_save_path),
            steps: [across, down],
            ratio: Number(ratio),
          })
        }),

      async bitmap_dataToGray(raw, alphaFile) {
        return context.pagePath(await threads.run('rawToGrey', paths.write(raw), alphaFile && paths.write(alphaFile)))
      },
      async bitmap_resize(path, width, height, toWidth, toHeight) {
        return context.pagePath(await threads.run('resizeGrey', paths.write(path), width, height, toWidth, toHeight))
      },
      async bitmap_calDataWithMode(mode, path, width, _height, threshold = 250) {
        return context.pagePath(await threads.run('ditherGrey', mode, paths.write(path), width, threshold))
      },
      async bitmap_grayDataToImg(path, width, height, alphaFile) {
        const alpha = alphaFile && paths.read(alphaFile)
        return context.pagePath(await threads.run('greyToPng', paths.write(path), width, height, alpha))
      },
      async bitmap_BytesArrayToImg(output, raw, width, height) {
        return context.pagePath(await threads.run('rawToPng', paths.write(output), paths.read(raw), width, height))
      },
    } satisfies Partial<KitMethods>,
    close: () => threads.close(),
  }

  /** "NO" tells the user that the pieces cannot be held. */
  async function checkTabs(folder: string, name: string): Promise<KitAnswer<{ Result: 'OK' | 'NO' }>> {
    const fits = await threads.run('checkTabs', paths.read(folder), plainName(name))
    return { code: 0, Result: fits ? 'OK' : 'NO' }
  }

  function pictureRequest({ src, dst, width, height, threshold }: PictureRequest, mode?: string): PictureRequest {
    return { src: paths.read(src), dst: paths.write(dst), width, height, threshold, mode }
  }
}

/** The page knows these calls, but nothing in it makes them. */
const WITHOUT_CALLER: (keyof KitMethods)[] = [
  'calcuProcTime_file',
  'genGcodeToImage',
  'cancelGcodeToImage',
  'svgToPngSync',
  'RotateImageSync',
  'QX404CorrectImageSync',
  'QX404MeasureLOCALSync',
]

const unsupported = { code: -1, msg: 'not supported' }

/** Callers read `code` inside the data: a job at fault is an answer, a broken request a failure. */
async function planned<Fields extends object>(run: () => Promise<Fields | void>): Promise<KitAnswer<Fields>> {
  try {
    return { code: 0, ...(await run()) } as KitAnswer<Fields>
  } catch (error) {
    if (error instanceof JobError) return { code: -1, msg: error.message } as KitAnswer<Fields>
    throw error
  }
}

function plainName(name: string): string {
  if (/[\\/]/.test(name)) throw new Error(`Not a plain file name: ${name}`)
  return name
}

/** Some callers put the data root in front of a path that has it already. */
class KitPaths {
  constructor(private readonly context: HostContext) {}

  read(path: string): string {
    return this.context.resolvePath(this.once(path), 'read')
  }

  write(path: string): string {
    return this.context.resolvePath(this.once(path), 'write')
  }

  private once(path: string): string {
    const root = this.context.pagePath(this.context.folders.root)
    const again = String(path).lastIndexOf(`${root}/`)
    return again > 0 ? path.slice(again) : path
  }
}
