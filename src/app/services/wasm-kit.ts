import { DFService } from '../bridge/service'
import { fileHelper } from '../files/file-helper'

const PICTURE = 30_000
const CAMERA = 15_000
const MINUTE = 60_000
const LONG = 300_000

export interface GcodeRequest {
  inputDir: string
  outputFile: string
  funcName?: string
  manifestName?: string
  toolType?: number
  preview_path?: string
}

export interface KitReply {
  /** 0 is success. */
  code: number
  msg?: string
  [answer: string]: any
}

interface KitCommand {
  paths?: { attributeName: string; value: string; isAbsolutePath?: boolean }[]
  [setting: string]: any
}

/** Commands that the host takes as they are, with one record of arguments. */
const FORWARDED = [
  'imageCv',
  'ditherCv',
  'CheckUnbreakSync',
  'GenSurfaceSync',
  'GenCylSurfaceSync',
  'GenerateUnfoldedViewSync',
  'FullImageSync',
]

/** The host's algorithm kit: programs, times, toolpaths and pictures of jobs, and the correction of camera pictures. */
export class WasmKitService extends DFService {
  constructor() {
    super('qwasm')
  }

  private full = (path: string) => fileHelper.getPath(path)

  // Jobs

  genGCode = (request: GcodeRequest) => {
    const { inputDir, outputFile, funcName = 'genGCodeSync', manifestName = 'manifest.json', toolType = 1 } = request
    const preview = request.preview_path ? this.full(request.preview_path) : ''
    const params = [this.full(inputDir), this.full(outputFile), funcName, manifestName, toolType, preview]
    return this.request<KitReply>('genGCode', params, 600_000)
  }

  activeGcodeGenerate = () => 'success'
  killGcodeGenerate = () => this.request('genGCodeCancel', [], 15_000)

  svgJsonToPng = ({ svgJsonPath, pngDir }: { svgJsonPath: string; pngDir: string }) =>
    this.request<KitReply>('svgJsonToPng', [this.full(svgJsonPath), this.full(pngDir)], PICTURE)

  /** Answers the time in seconds. */
  estimatedTime = (request: {
    inputDir: string
    type?: number
    workingType?: unknown
    Dir?: string
    motionVersion?: unknown
  }) => {
    const { inputDir, type, workingType = 0, Dir = '', motionVersion = 0 } = request
    return this.request<KitReply>('estimatedTime', [inputDir, type, workingType, Dir, motionVersion], LONG)
  }

  genGcodeToPoints = (path: string) =>
    this.request<{ pointPathPre: string; fileCount: number }>('genGcodeToPoints', [path], LONG)

  checkBreakPointCreate = ({ inputDir, jsonName }: { inputDir: string; jsonName: string }) =>
    this.request('checkBreakPointCreate', [this.full(inputDir), jsonName], MINUTE).catch((error) =>
      console.warn('sliceImage error', error),
    )

  inkJetMdb = ({ inputDir, outputDir, manifestName }: Record<'inputDir' | 'outputDir' | 'manifestName', string>) =>
    this.request('inkJetMdb', [this.full(inputDir), this.full(outputDir), manifestName], MINUTE)

  /** A failure is passed on: a relief job must not run without its layers. */
  sliceImage = (count: number, picture: string, folder: string, id: string) =>
    this.request('sliceImage', [count, this.full(picture), this.full(folder), id], MINUTE)

  // Pictures

  bitmap_dataToGray = (data: string, alphaPath = '') => this.request('bitmap_dataToGray', [data, alphaPath], PICTURE)
  bitmap_calDataWithMode = (mode: string, path: string, width: number, height: number, threshold = 250) =>
    this.request('bitmap_calDataWithMode', [mode, path, width, height, threshold], PICTURE)
  bitmap_resize = (...args: [path: string, width: number, height: number, toWidth: number, toHeight: number]) =>
    this.request('bitmap_resize', args, PICTURE)
  bitmap_grayDataToImg = (path: string, width: number, height: number, alphaPath = '') =>
    this.request('bitmap_grayDataToImg', [path, width, height, alphaPath], PICTURE)
  bitmap_BytesArrayToImg = (...args: [output: string, raw: string, width: number, height: number]) =>
    this.request('bitmap_BytesArrayToImg', args, PICTURE)

  // Paths

  process_path = (path: string, tolerance: number) => this.request<string>('process_path', [path, tolerance], PICTURE)
  dilatePathSync = (source: string, distance: number, destination: string) =>
    this.request<KitReply>('DilatePathSync', [source, distance, destination], 10_000)

  /** Grows each path in place; the first failure's code is the answer. */
  async kerf({
    kerfData,
    dstDir,
  }: {
    kerfData: { id: string; kerfDistance: number }[]
    dstDir: string
  }): Promise<KitReply> {
    let code = 0
    for (const { id, kerfDistance } of kerfData) {
      const file = `${this.full(dstDir).replace(/\/$/, '')}/${id}.svg`
      code ||= (await this.dilatePathSync(file, kerfDistance, file)).code
    }
    return { code }
  }

  // Cameras

  correct_NL1 = (...args: [unknown, unknown, unknown]) => this.request<string>('correct_NL1', args, CAMERA)
  correct_HW2 = (...args: unknown[]) => this.request<string>('correct_HW2', args, CAMERA)
  correct_hw1 = (a: unknown, b: unknown, c: unknown, d: unknown, e: unknown) =>
    this.request<string>('correct_hw1', [a, b, c || 0, d, e], CAMERA)
  measurement = (...args: unknown[]) => this.request<string>('measurement', args, CAMERA)
  apply_second_calib = (...args: [unknown, unknown]) => this.request('apply_second_calib', args, PICTURE)
  correctImage = ({ imagePath, jsonPath, calibPath, QUALITY }: Record<string, any>) =>
    this.request('correct_qx402', [...[imagePath, calibPath, jsonPath].map(this.full), QUALITY], MINUTE)
  /** `action` "destroyWorker" ends a measurement. */
  qx402CoincideMeasure = ({ urlIp, methodKey, action }: Record<string, any>) =>
    this.request('qx402CoincideMeasure', [urlIp, methodKey, action], LONG)
  qx402Measure = ({ measurePath, irJsonPata, floatGX, floatGY }: Record<string, any>) =>
    this.request('measurement_qx402', [this.full(measurePath), this.full(irJsonPata), floatGX, floatGY], LONG)

  /** One entry for all commands by name; a name that nobody serves answers nothing. */
  async qcmHandle(command: string, args: KitCommand): Promise<any> {
    const path = (name: string) => args.paths?.find(({ attributeName }) => attributeName === name)?.value ?? ''
    if (command === 'svgsJsonToPngSync')
      return this.svgJsonToPng({ svgJsonPath: path('jsonPath'), pngDir: path('pngDir') })
    if (command === 'GCodeTimeEstimateSync') {
      const { settingType: type, WorkingType: workingType, motionVersion } = args
      return this.estimatedTime({ inputDir: path('gcodePath'), type, workingType, motionVersion })
    }
    if (FORWARDED.includes(command)) return this.request(command, [args], MINUTE)
    return undefined
  }
}
