import { createCustomMaterial, updateCustomMaterial } from '@/app/cloud/endpoints'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import type { DeviceConfig } from '../materials/config-lists'
import { writeMaterial, type MaterialDraft } from './material-record'
import { uploadCover } from './photo'

const UNNAMED = { 'zh-CN': '未命名材料' } as Record<string, string>

/** Saves a material in the cloud, and tells the user whether that has succeeded. */
export async function saveMaterial(material: MaterialDraft, device: DeviceConfig): Promise<boolean> {
  const { localization, materialStore, modal } = services
  try {
    const [effect] = material.effects
    const record = writeMaterial(material, {
      deviceId: device.id,
      unnamed: UNNAMED[localization.local] ?? 'Unnamed material',
      cover: effect ? await uploadCover(effect.previewImage) : (material.images[0] ?? ''),
    })
    const saved = await (material.id ? updateCustomMaterial(record) : createCustomMaterial(record))
    material.id = Number(saved.id)
    materialStore.addSuccessCustomMaterialId.value = material.id
    const isFromHome = materialStore.isAddingFromHome.value
    modal.showToast({
      msg: isFromHome ? 'app_v2_1_x.when_selecting_material' : 'app_v2_1.saved',
      icon: 'success',
      duration: 3000,
    })
    await materialStore.updateLocalMaterialData(true)
    return true
  } catch (error) {
    appLogger.error('the material was not saved', error)
    modal.showToast({ msg: 'ipad.editor.save_fail', icon: 'error', duration: 3000 })
    return false
  }
}
