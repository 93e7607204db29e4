import { computed, ref, watch } from 'vue'
import { VR1Series } from '@/common/models'
import { modal } from '../../messages/modal'
import { CheckType } from '../../processing/base-processing'
import type { AnyExt } from './page-config'

// One machine frames at a time, so all controls on all pages share these.
const isChecking = ref(false)
const isStarting = ref(false)

/** A framing is being checked or started; every framing control waits meanwhile. */
export const framingLoading = computed(() => isChecking.value || isStarting.value)

export interface FramingOptions {
  /** Frames the outline of a job that was sent, which needs no check. */
  taskId?: string
  /** The editor checks for every model, and tells what went wrong. */
  fromEditor?: boolean
}

const REFUSED_BY_CHECK = [-1, -2]

async function start({ processing, logError }: AnyExt, { taskId = '', fromEditor }: FramingOptions): Promise<void> {
  if (isStarting.value) return
  isStarting.value = true
  try {
    const answer = (await processing.walkBorder(taskId, false)) as { msgKey?: string; icon?: string } | void
    if (fromEditor && answer?.msgKey) modal.showToast({ msg: answer.msgKey, icon: answer.icon ?? 'info' })
  } catch (error) {
    logError('the framing did not start', error)
    if (fromEditor && !REFUSED_BY_CHECK.includes((error as { code?: number })?.code ?? 0))
      modal.showToast({ msg: 'device.process.gcode_upload_fail', icon: 'error', uniqueId: 'gcode_upload_fail' })
  } finally {
    isStarting.value = false
  }
}

/** Ends a framing that runs, or asks for one; it is on its way when this returns. */
export async function toggleFraming(ext: AnyExt, options: FramingOptions = {}): Promise<void> {
  const { processing } = ext
  if (processing.device.isFrameMode) return processing.stopWalkBorder()
  if (framingLoading.value) return
  if (options.fromEditor || (!options.taskId && ext.id !== 'NL3')) {
    isChecking.value = true
    const { checkStatus, msg } = await processing.checkProcess(CheckType.WalkBoarder).finally(() => {
      isChecking.value = false
    })
    if (msg) modal.showToast({ msg, icon: 'info' })
    if (!checkStatus) return
  }
  void start(ext, options)
}

export interface FramingTip {
  title: string
  content: string
  confirmTxt: string
  cancelTxt?: string
  /** The tip explains only: its buttons hide it, and framing goes on. */
  isOnlyTip?: boolean
}

/** What a framing machine asks of the user. */
export function framingTip(ext: AnyExt, place: 'phone' | 'pad' | 'editor'): FramingTip {
  if (place !== 'phone' && VR1Series.includes(ext.id))
    return {
      title: 'device.process.extend_walk_border_tip_modal_head',
      content: 'device.process.extend_walk_border_tip',
      confirmTxt: 'device.modal.confirm',
      cancelTxt: 'device.common.never_remain',
      isOnlyTip: true,
    }
  const content = ext.isMatchAbsoluteTerm ? 'device.tk2.walk_border_forward_back_origin' : 'device.process.walk_border'
  return {
    title: place === 'pad' ? 'ipad.dialog.tips' : 'device.process.framing',
    content: (place === 'phone' && ext.pageViewConfig.walkBorderModalContent) || content,
    confirmTxt: 'device.modal.end',
  }
}

const HOLD_TIME = 3000

/** The tip's visibility, and the pause in which a head that drives to its origin cannot be stopped. */
export function useFramingTip(ext: AnyExt) {
  const isVisible = ref(false)
  const isHeld = ref(false)
  watch(
    () => ext.processing.device.walkBorderTipModalVisible,
    (isWanted) => (isVisible.value = isWanted),
  )
  const hold = () => {
    if (!ext.isMatchAbsoluteTerm) return
    isHeld.value = true
    setTimeout(() => (isHeld.value = false), HOLD_TIME)
  }
  return { isVisible, isHeld, hold }
}
