import { LASER_PROCESSING_TYPES } from '@/common/enums'
import { findDefaultElement } from './default-values'
import type { DeviceExt } from './device-ext'
import { speedLimitOf, speedScopeOf } from './speed-limits'

type FileSource = string | Blob

/** Path on the maker's documentation host. */
const CONNECT_FAILURES = '/doc/device/connect-fail'

/** Small services that every model needs for its files, pictures and parameters. */
export class ExtUtil {
  constructor(private readonly ext: DeviceExt) {}

  private get fileHelper(): any {
    return this.ext.deviceContext.fileHelper
  }

  // Files

  readFileToText = (source: FileSource): Promise<string> =>
    typeof source === 'string' ? this.fileHelper.read2Str(source) : source.text()

  readFileToBuffer = async (source: FileSource): Promise<Uint8Array> =>
    typeof source === 'string' ? this.fileHelper.read2Buffer(source) : new Uint8Array(await source.arrayBuffer())

  async readFileToImage(source: FileSource): Promise<HTMLImageElement> {
    const blob = typeof source === 'string' ? new Blob([(await this.readFileToBuffer(source)) as BlobPart]) : source
    const url = URL.createObjectURL(blob)
    try {
      const image = new Image()
      image.src = url
      await image.decode()
      return image
    } finally {
      URL.revokeObjectURL(url)
    }
  }

  writeData = (data: unknown, folder: string, name: string) => this.fileHelper.writeData(`${folder}/${name}`, data)

  async copyFileIfExists(source: string, target: string): Promise<void> {
    if (await this.fileHelper.exists(source)) await this.fileHelper.copy(source, target)
  }

  saveFile = (name: string, content: unknown, saveAs = false, options: object = {}) =>
    this.fileHelper.save(name, content, { write: 'utf8', save: { defaultPath: name, ...options }, saveAs })

  clearDirectory = (path: string) => this.fileHelper.emptyDirSync(path)

  // Parameters

  getSpeed = (mode: Record<string, any>, element: Record<string, any>) =>
    speedLimitOf(this.ext.config.deviceMetaData?.speed ?? {}, this.ext.deviceInfo.power, mode, element)

  getSpeedScope = (mode: Record<string, any>, element: Record<string, any>) =>
    speedScopeOf(this.getSpeed(mode, element), mode, element)

  checkDefaultElement = () => findDefaultElement(this.ext)

  /** Slow and strong sets wood on fire. */
  checkIsFlammability(): boolean {
    const elements: any[] = this.ext.dataParser?.elementsData ?? []
    return elements.some(({ processingParams: { power = 0, speed = 0 } }) => power >= 90 && speed <= 10)
  }

  get hasLaserElement(): boolean {
    const ext = this.ext as DeviceExt & { isLaserTask?: boolean }
    if (ext.id === 'NL3') return !!ext.isLaserTask
    const elements: any[] = ext.dataParser?.elementsData ?? []
    return (
      !elements.length ||
      elements.some(({ processingParams }) => LASER_PROCESSING_TYPES.includes(processingParams.processingType))
    )
  }

  /** Without its power a head has no limits and no work area of its own. */
  tellUndetectedPower(): void {
    const { connected, config, extInfo, appContext } = this.ext
    if (!connected || config.showUndetectedPower === false || !extInfo.laserHeadNotDetected) return
    const site: string | undefined = appContext.utils.getDomain()?.domain.url
    const key = 'device.list.unrecognized_power'
    appContext.showMessage({
      key,
      contentI18nKey: key,
      options: { duration: 5000, bckWhiteColor: true },
      render: site && { link: { labelI18nKey: 'device.process.how_to_resolve', href: site + CONNECT_FAILURES } },
    })
  }

  // Pictures

  /** Draws what the job burns and keeps it with the job. */
  async getProcessPreviewShot(scale = 2, path: string = this.ext.taskManager.tempTask.preview): Promise<any> {
    const { ext } = this
    try {
      const { canvasManager, currentDeviceData } = ext.dataSource
      const { mode, displays } = currentDeviceData
      const kinds = ext.config.previewFilter?.[mode]
      const data: any[] = await canvasManager.canvas.getCanvasData({
        vectorScaleNum: 30,
        imageData: false,
        path: false,
      })
      const displayIds = data
        .filter(({ visible }) => visible !== false)
        .filter(({ type, isFill }) => !kinds || kinds[type === 'BITMAP' ? 'BITMAP' : isFill ? 'VECTOR_FILL' : 'VECTOR'])
        .map(({ id }) => id)
        .filter((id) => displays.has(id) && !displays.get(id).processIgnore)
      const shot = await canvasManager.canvas.getSpecifiedDisplaysShotById({ displayIds, scaleNum: scale })
      const picture = shot.toDataURL('image/png', 0.8).replace('data:image/png;base64,', '')
      await ext.fileHelper.write(`${ext.deviceContext.appDataPath}/${path}`, picture, 'base64')
      return shot
    } catch (error) {
      ext.logError('no preview of the job', error)
      return undefined
    }
  }
}
