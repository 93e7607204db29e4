import PQueue from 'p-queue'
import { PROCESSING_TYPE, WalkBorder } from '@/common/enums'
import type { DeviceContext } from '../core/host-types'
import { resizeBitmap } from './bitmap-resizer'
import { BoundsBox } from './bounds-box'
import { groupElements, type CanvasDataItem, type ElementGroup } from './grouping'
import { ProcessingSource } from './processing-source'
import { fillPathSvg, strokePathSvg, svgDocument } from './svg-text'
import {
  isGroupByLayer,
  pixelCount,
  resolveDensity,
  toImageComposite,
  toImagePlanning,
  type ElementParams,
} from './values'

const DITHER_MODES = ['Bayer', 'Floyd', 'Stucki', 'Atkinson', 'Jarvis', 'Sierra', 'random']

export interface ParserHost {
  /** Names the files of the job that is being made. */
  taskManager: any
  /** The algorithm kit. */
  qcm: DeviceContext['qcm']
  fileHelper: any
}

export interface BorderParams {
  power: number
  speed: number
  mode?: string
  density?: number
}

/** Turns the canvas data of one job into the folder from which its program is made. */
export class DataParser {
  readonly source = new ProcessingSource()
  /** Every loop ends, and what waits is dropped. */
  stopFlag = false
  isWalkBorder = false
  layerOrder: string[] = []
  processingModeData: Record<string, any> = {}
  elementsData: ElementGroup[] = []
  activeElementIds: string[] = []
  processingParams: ElementParams[] = []
  bitmapCount = 0
  vectorCount = 0
  transformCurrentForGk: (params: ElementParams, id: string) => ElementParams = (params) => params

  private box = new BoundsBox()
  private readonly bitmapBox = new BoundsBox()
  private densest = 100
  // Two at a time: more would flood the file service.
  private readonly queue = new PQueue({ concurrency: 2, autoStart: false })
  private queueError: unknown

  constructor(private readonly host: ParserHost) {}

  get maxDensity(): number {
    return this.densest
  }
  set maxDensity(density: number) {
    this.densest = Math.max(this.densest, density)
  }

  get boundingRect() {
    return this.box.rect
  }
  get bitmapBoundingRect() {
    return this.bitmapBox.rect
  }
  get elementsTotal(): number {
    return this.bitmapCount + this.vectorCount
  }
  get processMode(): string {
    return this.source.params.processMode
  }
  get folder(): string {
    return `${this.host.taskManager.tempTask.originalDataPath}/`
  }

  resetBounds(box?: [number, number, number, number]): void {
    this.box = new BoundsBox()
    if (box) this.box.add(...box)
  }

  /** Reads parameters, groups elements and measures them. Writes nothing. */
  parse(canvasData: CanvasDataItem[], deviceData: any, layerOrder: string[], isWalkBorder: boolean): void {
    const { mode, data, displays } = deviceData
    this.source.clearElementData()
    this.layerOrder = [...layerOrder]
    this.isWalkBorder = isWalkBorder
    this.processingModeData = { ...data[mode], processingMode: mode }
    const { pathPlanning, fillPlanning, processPath, isProcessByLayer, scanDirection } = this.processingModeData
    this.elementsData = groupElements(canvasData, displays, {
      byLayer: isGroupByLayer(pathPlanning, processPath, isProcessByLayer),
      mergesBitmaps: fillPlanning === 'group',
      layerOrder,
      transform: (params, id) => this.transformCurrentForGk(params, id),
    })
    const active = new Set(this.elementsData.flatMap(({ elementConfig }) => elementConfig.map(({ id }) => id)))
    this.activeElementIds = canvasData.map(({ id }) => id).filter((id) => active.has(id))
    this.measure()
    this.source.updateProcessParams({
      processMode: mode,
      imageComposite: toImageComposite(pathPlanning, fillPlanning),
      imageCompositeCoefficient: 3,
      imagePlanning: toImagePlanning(scanDirection, fillPlanning),
      dreedyTsp: this.processingModeData.dreedyTsp ?? false,
      scanDirection,
      requiredBitmapMode: this.processingModeData.requiredBitmapMode,
    })
  }

  /** To be called after every wait: by then another job may own the files and the extension's parser. */
  private goOn(): void {
    if (this.stopFlag) throw new Error('interrupt')
  }

  /** Makes the element records and lines up their files. */
  async saveImg(): Promise<void> {
    this.source.clearElementData()
    for (const { processingParams, elementConfig } of this.elementsData) {
      this.goOn()
      const { id: _id, ...params } = processingParams
      this.processingParams.push(params)
      const [first] = elementConfig
      const isBitmap = first.type === 'BITMAP'
      if (isBitmap) await this.prepareBitmaps(elementConfig, processingParams)
      else if (first.isFill && !processingParams.importVector) await this.prepareFilled(elementConfig, processingParams)
      else this.prepareLines(elementConfig, processingParams)
    }
    this.goOn()
  }

  /** Writes the job's files and has its filled shapes drawn. */
  async setup(dir = this.folder, manifestName = 'manifest.json'): Promise<Record<string, any>> {
    await this.backupLastTaskData()
    const json = (name: string, value: () => unknown) =>
      this.addImgProcessTask(() => this.write(dir + name, JSON.stringify(value(), null, 2)))
    const { source } = this
    if (source.breakPointData.length) json('break-point.json', () => source.breakPointData)
    json('svg-body.json', () => source.svgBody)
    json(manifestName, () => source.toJSON())
    await this.finishImgSave()
    const { qcm } = this.host
    const reply = await qcm.qcmHandle('svgsJsonToPngSync', {
      paths: [
        { attributeName: 'pngDir', value: dir, isAbsolutePath: false },
        { attributeName: 'jsonPath', value: `${dir}svg-body.json`, isAbsolutePath: false },
      ],
    })
    const breakPointCreateResult = await this.checkBreakPoints(dir)
    this.goOn()
    return { ...reply, breakPointCreateResult }
  }

  /** Puts one frame in place of all elements. */
  async createBorderElements(
    path: string,
    { power, speed, mode, density = 5 }: BorderParams,
    bounds?: [number, number, number, number],
    fileName = 'border.svg',
  ): Promise<void> {
    this.goOn()
    if (bounds) this.box.add(...bounds)
    const { x, y, width, height } = this.boundingRect
    const { source } = this
    source.clearElementData()
    const common = { x, y, power: power * 10, speed: speed * 60, layer_id: 1, priority_id: 1, repeat: 1 }
    if (mode === WalkBorder.SCAN) {
      const [w, h] = [pixelCount(width, density), pixelCount(height, density)]
      source.addFillSvg(svgDocument([x, y, width, height], fillPathSvg(path, 'evenodd'), w, h), 'border')
      source.updateProcessParams({ imagePlanning: 'default' })
      const dpi = [density * 2.54, density * 2.54]
      const picture = { width: w, height: h, cWidth: width, cHeight: height, filename: 'border.png', dpi }
      source.updateElementData({ ...common, id: 'border', ...picture, type: 'bitmap', merge_id: -1 }, true, false)
      return
    }
    await this.write(this.folder + fileName, svgDocument([x, y, width, height], strokePathSvg(path)))
    this.goOn()
    source.updateElementData(
      {
        ...common,
        id: 'border',
        filename: fileName,
        planningMode: 'Default',
        type: 'Vector',
        overDist: 0,
        processingLightSource: 'blue',
        tab_type: 'None',
      },
      false,
      false,
    )
  }

  addImgProcessTask(task: () => Promise<unknown>): void {
    void this.queue
      .add(async () => {
        this.goOn()
        await task()
      })
      .catch((error) => {
        this.queueError ??= error
        this.queue.clear()
      })
  }

  async finishImgSave(): Promise<void> {
    this.queue.start()
    await this.queue.onIdle()
    this.queue.pause()
    const error = this.queueError
    this.queueError = undefined
    if (error) throw error
  }

  toJSON() {
    return this.source.toJSON()
  }

  /** Models keep files of the last job here. */
  protected async backupLastTaskData(): Promise<void> {}

  private async write(path: string, data: unknown): Promise<void> {
    await this.host.fileHelper.writeData(path, data)
  }

  private measure(): void {
    this.resetBounds()
    for (const { processingParams, elementConfig } of this.elementsData)
      for (const item of elementConfig) {
        if (item.nonCanvas) continue
        const isRaster = item.type.toUpperCase() === 'BITMAP' || !!item.isFill
        if (isRaster) {
          this.bitmapCount++
          this.bitmapBox.addRect(item)
        } else this.vectorCount++
        const wobbles =
          processingParams.wobbleEnable && processingParams.processingType === PROCESSING_TYPE.VECTOR_CUTTING
        this.box.addRect(item, !isRaster && wobbles ? processingParams.wobbleDiameter / 2 : 0)
      }
  }

  private prepareLines(items: CanvasDataItem[], params: ElementParams): void {
    if (this.isWalkBorder) return
    const { x, y, width, height } = boxOf(items)
    const { id } = items[0]
    const { enableKerf: _kerf, enableBreakPoint: _breakPoint, ...rest } = params
    const element: ElementParams = {
      ...rest,
      id,
      x,
      y,
      width,
      height,
      oWidth: width,
      oHeight: height,
      enableKerf: false,
      enableBreakPoint: false,
      filename: `${id}.svg`,
    }
    if (params.processingType === PROCESSING_TYPE.VECTOR_CUTTING) element.planningMode = 'InsideFirst'
    this.source.updateElementData(element, false)
    const body = items.map((item) => strokePathSvg(item.path ?? item.dPath ?? '', item.fillRule)).join('\n')
    this.addImgProcessTask(() => this.write(`${this.folder}${id}.svg`, svgDocument([x, y, width, height], body)))
  }

  private async prepareFilled(items: CanvasDataItem[], params: ElementParams): Promise<void> {
    const { x, y, width, height } = boxOf(items)
    const { density, densityY } = resolveDensity(params)
    const body = items.map((item) => fillPathSvg(item.path ?? item.dPath ?? '', item.fillRule)).join('\n')
    const size = [pixelCount(width, density), pixelCount(height, densityY)]
    const svg = svgDocument([x, y, width, height], body, ...size)
    await this.prepareBitmap({ ...params, id: items[0].id, x, y, width, height }, svg)
  }

  private async prepareBitmaps(items: CanvasDataItem[], params: ElementParams): Promise<void> {
    for (const item of items) {
      this.goOn()
      const { id, imgData, extraPath, x, y, width, height, oWidth, oHeight } = item
      await this.prepareBitmap({ ...params, id, imgData, extraPath, x, y, width, height, oWidth, oHeight })
    }
  }

  /** One picture of the job: a filled shape to be drawn, exported pixels, or picture data. */
  private async prepareBitmap(element: ElementParams, svg?: string): Promise<void> {
    if (this.isWalkBorder) return
    const { source, folder } = this
    const { id, width, height, extraPath, oWidth, oHeight, notResize, imgData, ...params } = element
    const bitmapMode = source.params.requiredBitmapMode ?? params.bitmapMode
    const { density, densityY, dpi, dpiY } = resolveDensity(params)
    const filename = `${id}.png`
    const output = folder + filename
    const destWidth = pixelCount(width, density)
    const destHeight = pixelCount(height, densityY)
    if (svg) source.addFillSvg(svg, id)
    else if (extraPath) {
      const request = { bitmapMode, extraPath, notResize, oWidth, oHeight, destWidth, destHeight, output }
      const picture = await resizeBitmap(this.host.qcm, request)
      if (picture !== output) await this.host.fileHelper.copy(picture, output)
    } else
      this.addImgProcessTask(() =>
        this.convertImage(imgData, { id, output, notResize, bitmapMode, destWidth, destHeight }),
      )

    source.updateElementData(
      {
        ...params,
        id,
        filename,
        bitmapMode,
        density,
        dpi: [dpi, dpiY],
        cWidth: width,
        cHeight: height,
        width: notResize ? width : destWidth,
        height: notResize ? height : destHeight,
      },
      true,
    )
    this.maxDensity = density
  }

  private async convertImage(
    data: unknown,
    { id, output, notResize, bitmapMode, destWidth, destHeight }: Record<string, any>,
  ): Promise<void> {
    if (notResize) return this.write(output, data)
    const original = `${this.folder}origin_${id}.png`
    await this.write(original, data)
    const isDithered = DITHER_MODES.includes(bitmapMode)
    await this.host.qcm.qcmHandle(isDithered ? 'ditherCv' : 'imageCv', {
      src: original,
      dst: output,
      width: destWidth,
      height: destHeight,
      channels: 1,
      ...(isDithered && { mode: bitmapMode, threshold: 127 }),
    })
  }

  private async checkBreakPoints(dir: string): Promise<string> {
    const { breakPointData, kerfData } = this.source
    const { qcm } = this.host
    let result = 'OK'
    try {
      if (breakPointData.length) {
        const reply = await qcm.qcmHandle('CheckUnbreakSync', { JsonName: 'break-point.json', inputDir: dir })
        result = reply?.Result ?? 'OK'
      }
      if (kerfData.length) await qcm.kerf({ kerfData, dstDir: dir })
    } catch (error) {
      console.warn('break points or kerf', error)
    }
    return result
  }
}

const boxOf = (items: CanvasDataItem[]) => items.reduce((box, item) => box.addRect(item), new BoundsBox()).rect
