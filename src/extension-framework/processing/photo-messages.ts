import { PHOTO_TRANSFER_STATUS } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'

export interface BrokerMessage {
  module: string
  event: string
  data: { sn: string; bgUrl?: string }
}

const PROGRESS = 'device.common.position_shot.transforming_toast_tip'
const DONE = 'device.common.position_shot.transform_success_tip'
const FAILED = 'device.common.position_shot.transform_fail_tip'

/** Fetches a picture and tells of the progress in percent. */
export async function generatorUrlToFile(url: string, onProgress: (percent: number) => void): Promise<File> {
  const response = await fetch(url, { signal: AbortSignal.timeout(60_000) })
  if (!response.ok || !response.body) throw new Error(`the picture could not be fetched: ${response.status}`)
  const total = Number(response.headers.get('content-length')) || 1
  const parts: BlobPart[] = []
  let loaded = 0
  for (const reader = response.body.getReader(); ;) {
    const { value, done } = await reader.read()
    if (done) break
    parts.push(value)
    loaded += value.length
    onProgress(Math.min(Math.round((loaded * 100) / total), 100))
  }
  const type = (response.headers.get('content-type') ?? 'image/png').replace('svg+xml', 'svg')
  return new File(parts, `imageName.${type.split('/').pop()}`, { type })
}

/** A photo that was taken with another phone to place the job on. */
async function receivePhoto(ext: DeviceExt, { event, data }: BrokerMessage): Promise<void> {
  if (!ext.connected) return ext.logInfo('收到照片传输信息，但设备未登陆')
  if (data.sn !== ext.deviceInfo.snCode) return ext.logInfo('收到照片传输信息，但SN不匹配')
  switch (event) {
    case PHOTO_TRANSFER_STATUS.UPLOAD_SUCCESS:
      try {
        const show = (percent: number) =>
          ext.showRouteMessage({
            key: PROGRESS,
            contentI18nKey: PROGRESS,
            type: 'info',
            args: { percent },
            options: { duration: 0 },
          })
        show(0)
        const bgImg = await ext.util.readFileToImage(await generatorUrlToFile(data.bgUrl!, show))
        ext.data = { bgData: { [ext.canvasId]: { bgUrl: data.bgUrl, bgImg } } } as never
        if (ext.config.unSupportBgMode?.includes(ext.processingMode)) ext.logInfo('收到照片传输信息，但模式不匹配')
        ext.message.success(DONE)
      } catch (error) {
        ext.logError('上传背景图失败', error)
        ext.message.error(FAILED)
      } finally {
        ext.destroyMessage(PROGRESS)
      }
      break
    case PHOTO_TRANSFER_STATUS.UPLOAD_CANCEL:
    case PHOTO_TRANSFER_STATUS.UPLOAD_ERROR:
      ext.logInfo('mqtt 取消上传')
      ext.message.error(FAILED)
      break
    case PHOTO_TRANSFER_STATUS.SCANED:
      ext.extInfo = { showScan: false }
  }
}

/** What a message of the broker does, by its module. */
export const MQTT_HANDLERS: Record<string, (ext: DeviceExt, message: BrokerMessage) => Promise<void> | void> = {
  'ext:photo_transfer': receivePhoto,
}
