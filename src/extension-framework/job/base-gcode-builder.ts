import { PROCESSING_MODE, WalkBorder } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'
import type { DeviceContext } from '../core/host-types'
import { DataParser } from './data-parser'
import { gcodeNote } from './gcode-note'
import { CYLINDER_FILE, SURFACE_FILE, Surfaces } from './surfaces'
import { rectPath } from './svg-text'

export interface BuildOptions {
  isWalkBorder?: boolean
  /** For a file of the user's, not for the machine. */
  isExportGcode?: boolean
}

export interface GenerationRequest {
  inputDir: string
  outputFile: string
  funcName?: string
  manifestName?: string
  toolType?: number
}

export interface GenerationReply {
  code: number
  /** A path, or one for each layer. */
  gcode?: string | string[]
  msg?: string
  noPreview?: boolean
  gcodePreViewPath?: string
}

const CURVED_ON_SLICES = ['VR3', 'QX403']
const DRAG_KNIFE = 2

/** Turns a parsed job into programs. Models fill the hooks with what is theirs. */
export class BaseGcodeBuilder {
  readonly surfaces: Surfaces

  constructor(protected readonly ext: DeviceExt) {
    this.surfaces = new Surfaces(ext)
  }

  protected get qcm(): DeviceContext['qcm'] {
    return this.ext.deviceContext.qcm
  }
  protected get parser(): DataParser {
    return this.ext.dataParser
  }

  preProcessGcodeData(): DataParser {
    const { taskManager, fileHelper } = this.ext
    return new DataParser({ taskManager, fileHelper, qcm: this.qcm })
  }

  async processGcode(options: BuildOptions = {}): Promise<GenerationReply | undefined> {
    const { parser } = this
    if (!parser) return undefined
    const { processMode } = parser
    parser.isWalkBorder = false
    await parser.saveImg()
    this.beforeGenGcodeCheck(await this.beforeGenGcode(options))
    const { originalData, gcode } = this.ext.taskManager.tempTask
    const request = await this.adjustRequest({ inputDir: originalData, outputFile: gcode }, processMode)
    return this.genProcessGcode(request, options)
  }

  /** The last step before the job's files are written. */
  async beforeGenGcode({ isExportGcode }: BuildOptions): Promise<any> {
    const { segmentedProcess } = this.ext
    if (segmentedProcess?.isScreenPrint && !isExportGcode) return segmentedProcess.buildManifestsByLayer()
    this.generalGcodeNote()
    return this.parser.setup()
  }

  protected beforeGenGcodeCheck(result: { breakPointCreateResult?: string } = {}): void {
    if (result.breakPointCreateResult === 'NO') this.ext.message.info('device.process.break_point_build_fail_tip')
  }

  protected genProcessGcode(request: GenerationRequest, { isExportGcode }: BuildOptions): Promise<GenerationReply> {
    const { segmentedProcess } = this.ext
    return segmentedProcess?.isScreenPrint && !isExportGcode
      ? segmentedProcess.genProcessGcode(request)
      : this.qcm.genGCode(request)
  }

  generalGcodeNote(): string {
    const note = gcodeNote(this.ext)
    this.parser.source.prefixGCodeHead(note)
    return note
  }

  /** The program that traces the job's outline. The job's own elements are gone afterwards. */
  async walkBorderGcode(): Promise<GenerationReply | undefined> {
    const { parser } = this
    parser.isWalkBorder = true
    try {
      await this.buildBorderManifest()
      const { originalData, border } = this.ext.taskManager.tempTask
      const request = { inputDir: originalData, outputFile: border, manifestName: 'borderManifest.json' }
      return await this.buildWalkBorderGcode(request)
    } finally {
      parser.isWalkBorder = false
    }
  }

  async buildBorderManifest(): Promise<void> {
    const options = { isWalkBorder: true }
    const params = this.getWalkBorderParams()
    const { mapPower } = this.ext as { mapPower?: (params: any) => any }
    await this.parser.createBorderElements(
      await this.makeWalkBorderElementSource(),
      mapPower ? mapPower.call(this.ext, params) : params,
    )
    await this.genProcessElements(options)
    this.genProcessParams(options)
    this.generalGcodeHeadAndTail(options)
    await this.parser.setup(undefined, 'borderManifest.json')
  }

  buildWalkBorderGcode(request: GenerationRequest): Promise<GenerationReply> {
    return this.qcm.genGCode(request)
  }

  async makeWalkBorderElementSource(): Promise<string> {
    return rectPath(this.parser.boundingRect)
  }

  /** What was set on another canvas does not count here. */
  getWalkBorderParams(): any {
    const { walkBorderParams, dataSource, config } = this.ext
    const isOther = walkBorderParams.canvasId && walkBorderParams.canvasId !== dataSource?.canvasId
    const defaults = config.process.walkBorder?.defaultWalkBorderParams ?? config.process.defaultWalkBorderParams
    const params = isOther ? defaults?.[dataSource?.mode ?? PROCESSING_MODE.LASER_PLANE] : walkBorderParams
    return params ?? walkBorderParams ?? { mode: WalkBorder.RECT, power: 3, speed: 20 }
  }

  // Hooks for the models

  genProcessParams(_options: BuildOptions = {}): void {}
  async genProcessElements(_options: BuildOptions = {}): Promise<void> {}
  generalGcodeHeadAndTail(_options: BuildOptions = {}): void {}

  private async adjustRequest(request: GenerationRequest, mode: string): Promise<GenerationRequest> {
    const { tempTask } = this.ext.taskManager
    const copy = (from: string, name: string) => this.ext.fileHelper.copy(from, `${tempTask.originalDataPath}/${name}`)
    switch (mode) {
      case PROCESSING_MODE.KNIFE_CUT:
      case PROCESSING_MODE.PRINTER_KNIFE_CUT:
        return { ...request, funcName: 'NL2GenGCodeSync', toolType: DRAG_KNIFE }
      case PROCESSING_MODE.CURVE_PROCESS:
        await copy(SURFACE_FILE, 'surface.txt')
        return {
          ...request,
          funcName: CURVED_ON_SLICES.includes(this.ext.id) ? 'genSliceGCodeSync' : 'genCurveGcodeSync',
        }
      case PROCESSING_MODE.LASER_CYLINDER_CURVED_SURFACE:
        await copy(CYLINDER_FILE, 'cyl_json.txt')
        return { ...request, funcName: 'genCylCurveGcodeSync' }
      default:
        return { ...request, funcName: 'genGCodeSync' }
    }
  }
}
