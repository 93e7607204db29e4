import { isEqual } from 'es-toolkit'
import { onMounted, onUnmounted, watch } from 'vue'
import { services } from '@/app/services'
import { messageServices } from '@/extension-framework'
import { translate, useMessage, type MessageCallback, type ToastHandle } from '@/kit'
import { DATA_SOURCE_EVENTS } from '@/processing/data-source/types'

/** What the machine has to say while its job is being designed. */
export function useMachineNotices(): void {
  const { modal, messages, deviceManager, materialStore, dataSourceStore } = services

  // One notice follows the transfer of the machine's picture.
  let photo: ToastHandle | undefined
  const closePhoto = () => {
    photo?.close()
    photo = undefined
  }
  useMessage(messages, 'device.status.taking_picture', ({ message }) => {
    if (!message) return closePhoto()
    const text = translate(message.contentI18nKey ?? '', message.contentI18nArgs)
    if (photo) photo.message = text
    else photo = modal.showToast({ icon: 'info', msg: text, duration: 0, uniqueId: 'taking_picture' })
  })
  const show: MessageCallback = ({ message }) => {
    if (message) {
      modal.showMessage(message)
    }
  }
  for (const key of ['device.status.editor_page', 'device.status.manual_picture']) useMessage(messages, key, show)

  const tellHeadChange = () => {
    modal.showToast({
      icon: 'warning',
      msg: 'device.nl2.change_knife_tip',
      uniqueId: 'change-knife-tip',
      duration: 3000,
    })
  }
  const { KNIFE_COMBINE_MATERIAL_TOAST } = DATA_SOURCE_EVENTS
  onMounted(() => {
    messageServices.showLastKeepAlive?.()
    deviceManager.dataSource?.on(KNIFE_COMBINE_MATERIAL_TOAST, tellHeadChange)
  })
  onUnmounted(() => {
    closePhoto()
    messageServices.hideKeepAlive?.()
    deviceManager.dataSource?.off(KNIFE_COMBINE_MATERIAL_TOAST, tellHeadChange)
  })

  // A material that was chosen elsewhere brings its values along, and another laser wants others.
  watch(
    () => {
      const { material: id } = dataSourceStore.pageValues
      return id > 0 ? materialStore.getMaterialList.find((entry) => entry.id === id) : undefined
    },
    (material, before) => {
      if (!material || isEqual(material, before)) return
      dataSourceStore.changePageValue('material', { ...material, justUpdateProcessingData: true })
    },
    { immediate: true },
  )
}
