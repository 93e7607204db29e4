import { debounce } from 'es-toolkit'
import { onScopeDispose, watch } from 'vue'
import { PROCESS_START_POINT } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { mayUseCamera } from '@/app/services/may-use-camera'
import { BaseViewModel } from '@/app/view-model'
import { loadImg } from '@/canvas/scene/image/load'
import type { BackdropOptions } from '@/canvas/core/viewport/backdrop'
import type { Machine } from '@/extension-framework'
import { openBed, type Bed } from './photo-settings'

export class TakePhotoEvent {
  static readonly eventName = 'TakePhotoEvent'
}

/** The user knows how a good photo is taken, and may not want to be told again. */
export class CameraTipReadEvent {
  static readonly eventName = 'CameraTipReadEvent'
  constructor(readonly isLast: boolean) {}
}

export class CloseCameraTipEvent {
  static readonly eventName = 'CloseCameraTipEvent'
}

/** Pixels of the picture that the phone measures its photos by. */
const PHOTO_SIZE = [424, 348] as const
/** Machine, mode and page may change together. */
const SETTLE_TIME = 100
const tipKey = ({ model }: Machine) => `not_show_camera_tip_${model.id}`

async function readPicture(path: string): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(await DeApi.fileHelper.read2Blob(path))
  try {
    return await loadImg(address)
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** The photo of the bed that the phone's camera takes, and that lies under the design. */
export class CameraLocationViewModel extends BaseViewModel<{ isTipOpen: boolean; isTaking: boolean }> {
  /** Counts what was begun: an older picture never covers a newer one. */
  private newest = 0

  protected createState() {
    return { isTipOpen: false, isTaking: false }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(TakePhotoEvent, this.begin)
    this.registerEventHandler(CloseCameraTipEvent, () => this.updateState({ isTipOpen: false }))
    this.registerEventHandler(CameraTipReadEvent, this.endTip)
  }

  protected override initWatch(): void {
    const follow = debounce(() => void this.layLastPhoto(), SETTLE_TIME)
    watch(() => openBed()?.key, follow, { immediate: true })
    onScopeDispose(() => follow.cancel())
  }

  private async begin(): Promise<void> {
    const bed = openBed()
    if (!bed?.area) return
    if (localStorage.getItem(tipKey(bed.machine)) === '1') await this.takePhoto()
    else this.updateState({ isTipOpen: true })
  }

  private async endTip({ isLast }: CameraTipReadEvent): Promise<void> {
    const bed = openBed()
    this.updateState({ isTipOpen: false })
    if (bed) localStorage.setItem(tipKey(bed.machine), isLast ? '1' : '0')
    await this.takePhoto()
  }

  private async takePhoto(): Promise<void> {
    if (this.uiState.isTaking || !(await mayUseCamera())) return
    const bed = openBed()
    if (!bed?.area) return
    this.updateState({ isTaking: true })
    const notice = services.modal.showToast({ icon: 'loading', msg: 'device.status.loading', duration: 0 })
    try {
      const { width, height } = bed.area
      const { model, info } = bed.machine
      const { imagePath } = await DeApi.openNative.takePicture(width, height, model.id, ...PHOTO_SIZE, [], info.snCode)
      // The user has left the camera without a photo.
      if (!imagePath || !(await this.lay(bed, ++this.newest, imagePath))) return
      const { canvasStore, dataSourceStore } = services
      canvasStore.switchBackgroundVisible(true)
      // Only then is burnt what is seen.
      dataSourceStore.deviceDataHandler('processStartPoint', PROCESS_START_POINT.ABSOLUTE)
    } catch (error) {
      appLogger.error('the bed was not photographed', error)
      services.modal.showToast({ icon: 'error', msg: 'device.status.take_picture_fail', duration: 3000 })
    } finally {
      notice.close()
      this.updateState({ isTaking: false })
    }
  }

  /** As the open page needs it; a page that it doesn't fit gets none. */
  private async layLastPhoto(): Promise<void> {
    const bed = openBed()
    if (!bed) return
    const { area, machine } = bed
    const { model, info } = machine
    const own = ++this.newest
    try {
      const path =
        area &&
        (await DeApi.openNative.correctPicture(area.width, area.height, model.id, ...PHOTO_SIZE, [], info.snCode))
      await this.lay(bed, own, path)
    } catch (error) {
      appLogger.warn('the last photo of the bed', error)
      await this.lay(bed, own)
    }
  }

  /** Answers whether it lies there: by now the user may be elsewhere. */
  private async lay({ key, area }: Bed, own: number, path?: string): Promise<boolean> {
    const picture = path && (await readPicture(path))
    if (own !== this.newest || openBed()?.key !== key) return false
    const { canvasStore } = services
    if (picture) canvasStore.updateCanvasBackdrop(area as BackdropOptions, picture)
    else canvasStore.cleanCanvasBackdrop(undefined, true)
    return !!picture
  }
}
