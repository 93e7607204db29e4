import { DFService } from '../bridge/service'
import { fileHelper } from '../files/file-helper'

const SECONDS = 1000
const MINUTE = 60 * SECONDS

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

/** Commands that go to the host as they are, with their one record of settings. */
const FORWARDED = [
  'imageCv',
  'ditherCv',
  'CheckUnbreakSync',
  'GenSurfaceSync',
  'GenCylSurfaceSync',
  'GenerateUnfoldedViewSync',
  'FullImageSync',
]

const full = (path: string) => fileHelper.getPath(path)

/** The host's algorithm kit: programs, times, toolpaths and pictures of jobs, and the correction of camera pictures. */
export class WasmKitService extends DFService {
  constructor() {
    super('qwasm')
  }

  // Jobs

  genGCode = (request: GcodeRequest) => {
    const { inputDir, outputFile, funcName = 'genGCodeSync', manifestName = 'manifest.json', toolType = 1 } = request
    const preview = request.preview_path ? full(request.preview_path) : ''
    const params = [full(inputDir), full(outputFile), funcName, manifestName, toolType, preview]
    return this.request<KitReply>('genGCode', params, 10 * MINUTE)
  }

  activeGcodeGenerate = () => 'success'
  killGcodeGenerate = () => this.request('genGCodeCancel', [], 15 * SECONDS)

  svgJsonToPng = ({ svgJsonPath, pngDir }: { svgJsonPath: string; pngDir: string }) =>
    this.request<KitReply>('svgJsonToPng', [full(svgJsonPath), full(pngDir)], 30 * SECONDS)

  /** The answer's `time` is in seconds. */
  estimatedTime = (request: {
    inputDir: string
    type?: unknown
    workingType?: unknown
    Dir?: string
    motionVersion?: unknown
  }) => {
    const { inputDir, type, workingType = 0, Dir = '', motionVersion = 0 } = request
    return this.request<KitReply>('estimatedTime', [inputDir, type, workingType, Dir, motionVersion], 5 * MINUTE)
  }

  calcuProcTime_file = (path: string) => this.request('calcuProcTime_file', [full(path)], 5 * MINUTE)

  /** The toolpath as files of points. */
  genGcodeToPoints = (path: string) =>
    this.request<{ pointPathPre: string; fileCount: number }>('genGcodeToPoints', [path], 5 * MINUTE)
  genGcodeToImage = (path: string, b?: unknown, c?: unknown) =>
    this.request('genGcodeToImage', [full(path), b, c], 5 * MINUTE)
  cancelGcodeToImage = () => this.request('cancelGcodeToImage', [], 10 * SECONDS)

  checkBreakPointCreate = ({ inputDir, jsonName }: { inputDir: string; jsonName: string }) =>
    this.request('checkBreakPointCreate', [full(inputDir), jsonName], MINUTE).catch((error) =>
      console.warn('break points', error),
    )

  inkJetMdb = ({ inputDir, outputDir, manifestName }: Record<'inputDir' | 'outputDir' | 'manifestName', string>) =>
    this.request('inkJetMdb', [full(inputDir), full(outputDir), manifestName], MINUTE)

  /** A failure is passed on: a relief job must not run without its layers. */
  sliceImage = (count: unknown, picture: string, folder: string, id?: unknown) =>
    this.request('sliceImage', [count, full(picture), full(folder), id], MINUTE)

  // Pictures

  bitmap_dataToGray = (data: string, mode = '') => this.request('bitmap_dataToGray', [data, mode], 30 * SECONDS)
  bitmap_calDataWithMode = (mode: string, path: string, width: number, height: number, threshold = 250) =>
    this.request('bitmap_calDataWithMode', [mode, path, width, height, threshold], 30 * SECONDS)
  bitmap_resize = (...args: [path: string, width: number, height: number, toWidth: number, toHeight: number]) =>
    this.request('bitmap_resize', args, 30 * SECONDS)
  bitmap_grayDataToImg = (path: string, width: number, height: number, alphaPath = '') =>
    this.request('bitmap_grayDataToImg', [path, width, height, alphaPath], 30 * SECONDS)
  bitmap_BytesArrayToImg = (...args: [output: string, raw: string, width: number, height: number]) =>
    this.request('bitmap_BytesArrayToImg', args, 30 * SECONDS)
  svgToImage = ({ svgFilename, imgW, imgH, pngFilename }: Record<string, unknown>) =>
    this.request('svgToPngSync', [svgFilename, imgW, imgH, pngFilename], MINUTE)
  RotateImageSync = ({ srcImagePath, dstImagePath, angel }: Record<string, unknown>) =>
    this.request('RotateImageSync', [srcImagePath, dstImagePath, angel], MINUTE)

  // Paths

  process_path = (path: string, tolerance: unknown) =>
    this.request<string>('process_path', [path, tolerance], 30 * SECONDS)
  dilatePathSync = (source: string, distance: number, destination: string) =>
    this.request<KitReply>('DilatePathSync', [source, distance, destination], 10 * SECONDS)

  /** Grows the paths of each file in place. The first failure's code is the answer; the other files are done too. */
  kerf = async (request: { kerfData: { id: string; kerfDistance: number }[]; dstDir: string }): Promise<KitReply> => {
    const folder = full(request.dstDir).replace(/\/$/, '')
    let code = 0
    for (const { id, kerfDistance } of request.kerfData) {
      const file = `${folder}/${id}.svg`
      const reply = await this.dilatePathSync(file, kerfDistance, file)
      code ||= reply.code
    }
    return { code }
  }

  /** Places copies of a design on the pieces that the camera sees. */
  smartFill = (call: { uniqueId: string; funcName: string; shouldDestroy?: boolean; payload?: unknown }) =>
    this.request<KitReply>('smartFill', [call], 5 * MINUTE)

  // Cameras

  correct_NL1 = (...args: [unknown, unknown, unknown]) => this.request('correct_NL1', args, 15 * SECONDS)
  correct_HW2 = (...args: unknown[]) => this.request('correct_HW2', args, 15 * SECONDS)
  correct_hw1 = (a: unknown, b: unknown, c: unknown, d: unknown, e: unknown) =>
    this.request('correct_hw1', [a, b, c || 0, d, e], 15 * SECONDS)
  measurement = (...args: unknown[]) => this.request('measurement', args, 15 * SECONDS)
  apply_second_calib = (...args: [unknown, unknown]) => this.request('apply_second_calib', args, 30 * SECONDS)

  /** `calibPath` is the corrected picture, `jsonPath` the calibration. */
  correctImage = ({ imagePath, jsonPath, calibPath }: Record<'imagePath' | 'jsonPath' | 'calibPath', string>) =>
    this.request('correct_qx402', [imagePath, calibPath, jsonPath].map(full), MINUTE)
  /** Without an address it ends the measurement that runs; it must not begin one of five minutes. */
  qx402CoincideMeasure = ({ urlIp, action }: { urlIp?: string; action?: string }) =>
    this.request('qx402CoincideMeasure', action === 'destroyWorker' ? [urlIp, action] : [urlIp], 5 * MINUTE)
  qx402Measure = ({ measurePath, irJsonPata, floatGX, floatGY }: Record<string, any>) =>
    this.request('measurement_qx402', [full(measurePath), full(irJsonPata), floatGX, floatGY], 5 * MINUTE)
  QX404CorrectImageSync = ({ imagePath, jsonPath, calibPath, QUALITY }: Record<string, any>) =>
    this.request('QX404CorrectImageSync', [full(imagePath), full(calibPath), full(jsonPath), QUALITY], MINUTE)
  QX404MeasureLOCALSync = ({ measurePath, localIrTxtPath }: Record<'measurePath' | 'localIrTxtPath', string>) =>
    this.request('QX404MeasureLOCALSync', [full(measurePath), full(localIrTxtPath)], 30 * SECONDS)

  /** One entry for all commands by name; a name that nobody serves answers nothing. */
  qcmHandle = async (command: string, args: KitCommand): Promise<any> => {
    const path = (name: string) => args.paths?.find(({ attributeName }) => attributeName === name)?.value ?? ''
    if (command === 'svgsJsonToPngSync')
      return this.svgJsonToPng({ svgJsonPath: path('jsonPath'), pngDir: path('pngDir') })
    if (command === 'GCodeTimeEstimateSync') {
      const { settingType: type, WorkingType: workingType, motionVersion } = args
      return this.estimatedTime({ inputDir: path('gcodePath'), type, workingType, motionVersion })
    }
    return FORWARDED.includes(command) ? this.request(command, [args], MINUTE) : undefined
  }
}
