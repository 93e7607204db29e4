import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { mayUseCamera } from '@/app/services/may-use-camera'
import { IMPORT_KIND, importFile } from '../../app/shared/import-file'

/** A photo of a burnt test card, cut to its frame. Answers its path; nothing when the user gave up. */
export async function getCardPhoto(from: 'camera' | 'album'): Promise<string | undefined> {
  try {
    if (from === 'camera') {
      const { snCode } = services.deviceManager.machine!.info
      return (await mayUseCamera()) ? await DeApi.customMeterial.takePicture(snCode) : undefined
    }
    const path = await importFile(IMPORT_KIND.album)
    return path && (await DeApi.customMeterial.cropImage(path))
  } catch (error) {
    appLogger.warn('no photo of the test card', error)
    services.modal.showToast({ msg: 'device.status.take_picture_fail', icon: 'error', duration: 3000 })
    return undefined
  }
}
