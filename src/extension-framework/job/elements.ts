import PQueue from 'p-queue'
import { BREAK_POINT_MODE, PROCESSING_TYPE, WalkBorder } from '@/common/enums'
import { reportFault } from '@/common/faults'
import type { Rect } from '@/geometry'
import type { App } from '../machine/app'
import { resizeBitmap, type BitmapRequest } from './bitmap-resizer'
import { BoundsBox } from './bounds-box'
import type { CanvasDataItem, ElementGroup } from './grouping'
import { fillPathSvg, strokePathSvg, svgDocument } from './svg-text'
import {
  fillBitmapDefaults,
  fillVectorDefaults,
  normalizeElementValues,
  pixelCount,
  resolveDensity,
  toImageComposite,
  toImagePlanning,
  type JobElement,
  type PageForm,
  type JobParams,
  type GroupValues,
} from './values'

const DITHER_MODES = ['Bayer', 'Floyd', 'Stucki', 'Atkinson', 'Jarvis', 'Sierra', 'random']

const isRaster = ({ type, isFill }: CanvasDataItem) => type.toUpperCase() === 'BITMAP' || !!isFill

/** A job that was read from its folder has lost its drawings; what was made of them lies there. */
const isDrawn = ({ path, dPath, imgData, extraPath }: CanvasDataItem) =>
  [path, dPath, imgData, extraPath].some((drawing) => drawing !== undefined)

/** The box around all that is burnt. A beam that wobbles while it cuts needs room beside its line. */
export function measureElements(elements: readonly ElementGroup[]) {
  const box = new BoundsBox()
  for (const { params, items } of elements) {
    const wobbles = params.wobbleEnable && params.processingType === PROCESSING_TYPE.VECTOR_CUTTING
    for (const item of items)
      if (!item.nonCanvas) box.addRect(item, wobbles && !isRaster(item) ? (params.wobbleDiameter ?? 0) / 2 : 0)
  }
  return box.rect
}

/** What the form of a mode says about the order of the work. */
export function planningOf({ mode, form }: { mode: string; form: PageForm }): Partial<JobParams> {
  const { pathPlanning, fillPlanning, scanDirection, dreedyTsp = false, requiredBitmapMode } = form
  return {
    processMode: mode,
    imageComposite: toImageComposite(pathPlanning, fillPlanning),
    imageCompositeCoefficient: 3,
    imagePlanning: toImagePlanning(scanDirection, fillPlanning),
    dreedyTsp,
    scanDirection,
    requiredBitmapMode,
  }
}

/** Settings of a frame: power (%), speed (mm/s); density (lines/cm) if it is scanned like a picture. */
export interface FrameSettings {
  readonly power: number
  readonly speed: number
  readonly mode?: string
  readonly density?: number
  /** The path that is traced in place of the box around the design. */
  readonly path?: string
}

/** Lines a centimetre of a frame that is scanned. */
export const FRAME_DENSITY = 5

/** Writes the files from which the kit makes one program. */
export class ElementFiles {
  /** The elements as the kit takes them; the model's rules complete them. */
  elements: JobElement[] = []
  /** Filled shapes that become pictures: [{id: document}]. */
  private readonly shapes: Record<string, string>[] = []
  // Two at a time: more would flood the file service.
  private readonly queue = new PQueue({ concurrency: 2, autoStart: false })
  private queueError: unknown
  /** Whose files were complete before. */
  private readonly kept = new Set<string>()

  constructor(
    private readonly app: Pick<App, 'files' | 'kit'>,
    /** The folder's path, which ends with a slash. */
    private readonly folder: string,
    private readonly signal: AbortSignal,
  ) {}

  /** Makes the records and lines up their files. */
  async add(groups: readonly ElementGroup[], requiredBitmapMode?: string): Promise<void> {
    for (const { params, items } of groups) {
      this.signal.throwIfAborted()
      const [first] = items
      for (const item of items) if (!isDrawn(item)) this.kept.add(item.id)
      if (first.type === 'BITMAP')
        for (const item of items) {
          this.signal.throwIfAborted()
          await this.addPicture(params, item, requiredBitmapMode)
        }
      else if (first.isFill && !params.importVector) await this.addFilled(items, params, requiredBitmapMode)
      else this.addLines(items, params)
    }
    this.signal.throwIfAborted()
  }

  /** Adds one path in the place of elements. */
  addFrame(path: string, box: Rect, { power, speed, mode, density = FRAME_DENSITY }: FrameSettings): void {
    const { x, y, width, height } = box
    const common = { x, y, power: power * 10, speed: speed * 60, layer_id: 1, priority_id: 1, repeat: 1 }
    if (mode === WalkBorder.SCAN) {
      const w = pixelCount(width, density)
      const h = pixelCount(height, density)
      this.shapes.push({ border: svgDocument([x, y, width, height], fillPathSvg(path, 'evenodd'), w, h) })
      const dpi = [density * 2.54, density * 2.54]
      const picture = { width: w, height: h, cWidth: width, cHeight: height, filename: 'border.png', density, dpi }
      this.take({ ...common, id: 'border', ...picture, type: 'bitmap', merge_id: -1 }, fillBitmapDefaults)
      return
    }
    this.queueWrite('border.svg', svgDocument([x, y, width, height], strokePathSvg(path)))
    const line = { filename: 'border.svg', type: 'Vector', planningMode: 'Default', overDist: 0, tab_type: 'None' }
    this.take({ ...common, id: 'border', ...line, processingLightSource: 'blue' }, fillVectorDefaults)
  }

  /** Writes all files and has filled shapes drawn. Answers whether the tabs can hold their pieces. */
  async write(manifest: object, name: string): Promise<boolean> {
    const json = (file: string, value: unknown) => this.queueWrite(file, JSON.stringify(value, null, 2))
    const tabs = this.elements.filter(({ enableBreakPoint }) => enableBreakPoint).map(tabOf)
    if (tabs.length) json('break-point.json', tabs)
    if (this.shapes.length) json('svg-body.json', this.shapes)
    json(name, { ...manifest, elements: this.elements })
    await this.finishQueue()
    const { folder } = this
    if (this.shapes.length) await this.app.kit.svgJsonToPng({ svgJsonPath: `${folder}svg-body.json`, pngDir: folder })
    const isHeld = await this.adjustLines(!!tabs.length)
    this.signal.throwIfAborted()
    return isHeld
  }

  private async adjustLines(hasTabs: boolean): Promise<boolean> {
    const { folder, app } = this
    let isHeld = true
    try {
      if (hasTabs) {
        const request = { JsonName: 'break-point.json', inputDir: folder }
        isHeld = (await app.kit.qcmHandle('CheckUnbreakSync', request))?.Result !== 'NO'
      }
      const kerfData = this.elements
        .filter(({ id, enableKerf }) => enableKerf && !this.kept.has(id))
        .flatMap(({ id, kerfDistance }) => (kerfDistance ? { id, kerfDistance } : []))
      if (kerfData.length) await app.kit.kerf({ kerfData, dstDir: folder })
    } catch (error) {
      reportFault('break points or kerf', error)
    }
    return isHeld
  }

  /** Adds a copy of an element, which these steps complete. A frame is in the kit's units already. */
  private take(element: JobElement, ...steps: readonly ((element: JobElement) => void)[]): void {
    const record = { ...element }
    for (const complete of steps) complete(record)
    this.elements.push(record)
  }

  private addLines(items: CanvasDataItem[], { dpi: _dpi, dpiY: _dpiY, ...params }: GroupValues): void {
    const { x, y, width, height } = boxOf(items)
    const { id } = items[0]
    // A model that compensates for the beam's width says so in its rule.
    const element: JobElement = {
      ...params,
      enableKerf: false,
      id,
      x,
      y,
      width,
      height,
      oWidth: width,
      oHeight: height,
      filename: `${id}.svg`,
    }
    if (params.processingType === PROCESSING_TYPE.VECTOR_CUTTING) element.planningMode = 'InsideFirst'
    this.take(element, fillVectorDefaults, normalizeElementValues)
    if (this.kept.has(id)) return
    const body = items.map((item) => strokePathSvg(item.path ?? item.dPath ?? '', item.fillRule)).join('\n')
    this.queueWrite(`${id}.svg`, svgDocument([x, y, width, height], body))
  }

  private async addFilled(items: CanvasDataItem[], params: GroupValues, requiredBitmapMode?: string): Promise<void> {
    const { x, y, width, height } = boxOf(items)
    const { density, densityY } = resolveDensity(params)
    const body = items.map((item) => fillPathSvg(item.path ?? item.dPath ?? '', item.fillRule)).join('\n')
    const size = [pixelCount(width, density), pixelCount(height, densityY)]
    const svg = svgDocument([x, y, width, height], body, ...size)
    await this.addPicture(params, { id: items[0].id, x, y, width, height }, requiredBitmapMode, svg)
  }

  /** Adds a filled shape to be drawn, exported pixels, or picture data. */
  private async addPicture(
    { notResize, ...params }: GroupValues,
    { id, x, y, width, height, extraPath, oWidth, oHeight, imgData }: Picture,
    requiredBitmapMode?: string,
    svg?: string,
  ): Promise<void> {
    const { folder, app } = this
    const bitmapMode = requiredBitmapMode ?? params.bitmapMode
    const { density, densityY, dpi, dpiY } = resolveDensity(params)
    const filename = `${id}.png`
    const output = folder + filename
    const destWidth = pixelCount(width, density)
    const destHeight = pixelCount(height, densityY)
    if (!this.kept.has(id)) {
      if (svg) this.shapes.push({ [id]: svg })
      else if (extraPath && oWidth && oHeight) {
        const request = { bitmapMode, extraPath, notResize, oWidth, oHeight, destWidth, destHeight, output }
        const picture = await resizeBitmap(app.kit, request)
        if (picture !== output) await app.files.copy(picture, output)
      } else this.enqueue(() => this.convertImage(imgData, id, { bitmapMode, notResize, destWidth, destHeight }))
    }

    const size = { width: notResize ? width : destWidth, height: notResize ? height : destHeight }
    const picture = { filename, bitmapMode, density, dpi: [dpi, dpiY], cWidth: width, cHeight: height, ...size }
    this.take({ ...params, id, x, y, ...picture }, fillBitmapDefaults, normalizeElementValues)
  }

  private async convertImage(
    data: unknown,
    id: string,
    {
      bitmapMode = '',
      notResize,
      destWidth,
      destHeight,
    }: Pick<BitmapRequest, 'bitmapMode' | 'notResize' | 'destWidth' | 'destHeight'>,
  ): Promise<void> {
    const { files, kit } = this.app
    const output = `${this.folder}${id}.png`
    if (notResize) {
      await files.write(output, data as Blob)
      return
    }
    const original = `${this.folder}origin_${id}.png`
    await files.write(original, data as Blob)
    const request = { src: original, dst: output, width: destWidth, height: destHeight, channels: 1 }
    if (DITHER_MODES.includes(bitmapMode))
      await kit.qcmHandle('ditherCv', { ...request, mode: bitmapMode, threshold: 127 })
    else await kit.qcmHandle('imageCv', request)
  }

  private queueWrite(name: string, text: string): void {
    this.enqueue(() => this.app.files.write(this.folder + name, text))
  }

  private enqueue(task: () => Promise<unknown>): void {
    void this.queue
      .add(async () => {
        this.signal.throwIfAborted()
        await task()
      })
      .catch((error) => {
        this.queueError ??= error
        this.queue.clear()
      })
  }

  private async finishQueue(): Promise<void> {
    this.queue.start()
    await this.queue.onIdle()
    if (this.queueError) throw this.queueError
  }
}

type Picture = Rect & Pick<CanvasDataItem, 'id' | 'extraPath' | 'oWidth' | 'oHeight' | 'imgData'>

const boxOf = (items: CanvasDataItem[]) => items.reduce((box, item) => box.addRect(item), new BoundsBox()).rect

/** The gaps of an element, as the kit looks whether they hold its parts. */
function tabOf(element: JobElement) {
  const { id, breakPointMode, breakPointCount, breakPointDistance, breakPointSize, breakPointPower } = element
  const common = { id, tabSize: breakPointSize, tabPower: breakPointPower }
  return breakPointMode === BREAK_POINT_MODE.COUNT
    ? { ...common, tabType: 'TabNum', tabNumber: breakPointCount }
    : { ...common, tabType: 'TabDist', tabDist: breakPointDistance }
}
