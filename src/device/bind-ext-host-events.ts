import { EDITOR_MARK_POSITION_STATUS, SYSTEM_EVENT, UI_EVENT } from '@/common/enums'
import { findService, services } from '@/app/services'
import type { PositionPickerOptions } from '@/canvas/core/viewport/position-picker'
import type { DeviceExt, KeepAliveRecord } from '@/extension-framework'
import type { ToastHandle } from '@/kit'

interface Mark {
  confirm(): void
  cancel(): void
}

/** The application's own hints have this scene; all others are the extension's affair. */
const HOST_SCENE = 1

/** Does what a new extension asks for by its events, as long as it lives. */
export function bindExtHostEvents(ext: DeviceExt & { goToZCoord?(): unknown }): void {
  const canvas = () => findService('canvasStore')
  const { deviceManager } = services
  let hint: ToastHandle | undefined
  let mark: Mark | undefined

  ext.on(UI_EVENT.UPDATE_PROCESSING_AREA, (area) => canvas()?.updateCanvasArea(area))
  // Another head or way of positioning has another work area.
  ext.on(SYSTEM_EVENT.BATCH_UPDATE_PROCESSING_AREA, () => {
    const canvasId = ext.dataSource?.canvasId
    if (deviceManager.ext !== ext || !canvasId) return
    const { current } = ext.getCurrentArea(ext.processingMode)
    ext.emit(UI_EVENT.UPDATE_PROCESSING_AREA, { canvasId, option: { ...current } })
  })
  ext.on(SYSTEM_EVENT.UPDATE_DEVICE_INFO, (info) => deviceManager.updateCurrentData({ ...info }))
  ext.on(SYSTEM_EVENT.UPDATE_EXT_INFO, (info) => deviceManager.updateCurrentExtInfo({ ...deviceManager.extInfo, info }))
  ext.on(SYSTEM_EVENT.CLEAN_CANVAS_BACK_DROP, () => canvas()?.cleanCanvasBackdrop())
  ext.on(SYSTEM_EVENT.UPDATE_CANVAS_BACK_DROP, ({ img, forceShow, instanceId }) =>
    deviceManager.ext?.appContext.updateBackImg({ img }, forceShow, instanceId),
  )
  ext.on(SYSTEM_EVENT.UPDATE_WALK_BORDER_PARAMS, (params) => (ext.walkBorderParams = params))
  ext.on(SYSTEM_EVENT.UPDATE_WALK_BORDER_TIP_MODAL_VISIBLE, (isVisible) => {
    deviceManager.walkBorderTipModalVisible.value = isVisible
  })

  ext.on(SYSTEM_EVENT.UPDATE_AUTO_FOCUS_REMAIN_MODAL_VISIBLE, async (isVisible) => {
    if (!isVisible) return
    deviceManager.autoFocusRemainModalVisible.value = true
    const isWanted = await services.modal.showConfirmDialog({
      title: 'device.auto_focus.auto_focus_remain_modal_head',
      msg: 'mobile.auto_focus.auto_focus_remain_tip',
      confirmButtonText: 'common.msg.ok',
      cancelButtonText: 'ipad.common.cancel',
    })
    deviceManager.autoFocusRemainModalVisible.value = false
    if (isWanted) await ext.goToZCoord?.()
  })

  ext.on(SYSTEM_EVENT.SET_KEEP_ALIVE_MESSAGE, (record?: KeepAliveRecord & { teleport?: string }) => {
    if (record?.scene !== HOST_SCENE) return
    hint = services.modal.showToast({
      icon: 'info',
      msg: record.content ?? '',
      duration: 0,
      forbidClick: false,
      scene: HOST_SCENE,
      teleport: record.teleport,
      confirmCb: () => mark?.confirm(),
      closeCb: () => mark?.cancel(),
    })
  })
  ext.on(EDITOR_MARK_POSITION_STATUS, ({ isMarkPosition }) => {
    if (isMarkPosition) return
    hint?.close()
    hint = undefined
  })

  ext.on(SYSTEM_EVENT.MARK_POSITION, (options) => {
    const started = startMark(ext, options, () => {
      if (mark === started) mark = undefined
    })
    mark = started
  })
}

/** Lets the user point at a place of the canvas; ends once, with a place or without. */
function startMark(ext: DeviceExt, options: PositionPickerOptions, onEnd: () => void): Mark | undefined {
  const canvas = findService('canvasStore')?.currentCanvas
  if (!canvas) {
    ext.emit(SYSTEM_EVENT.MARK_POSITION_DONE, { isCancel: true })
    return undefined
  }
  const { selected } = canvas
  canvas.clearSelected()
  const clear = canvas.setupAssistantEle(options)
  const take = (position: object) => end(position)
  const cancel = () => end({ isCancel: true })
  let isOver = false

  function end(outcome: object) {
    if (isOver) return
    isOver = true
    canvas!.off('GET_POSITION', take)
    ext.off(SYSTEM_EVENT.MARK_POSITION_CANCEL, cancel)
    ext.off('disconnect', cancel)
    ext.emit(SYSTEM_EVENT.MARK_POSITION_DONE, outcome)
    clear()
    canvas!.executeSelect(selected)
    onEnd()
    ext.emit(EDITOR_MARK_POSITION_STATUS, { isMarkPosition: false })
  }

  canvas.once('GET_POSITION', take)
  ext.once(SYSTEM_EVENT.MARK_POSITION_CANCEL, cancel)
  ext.once('disconnect', cancel)
  ext.emit(EDITOR_MARK_POSITION_STATUS, { isMarkPosition: true })
  // The picker says where it stands, as a tap would.
  return { confirm: () => clear(true), cancel }
}
