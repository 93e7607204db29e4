import { DIRECTION, PROCESSING_EVENT } from '@lathmere/common'
import { reactive, watch } from 'vue'
import { isCylinderWithCross } from '../checks'
import type { TkExt } from '../ext'
import { tell } from './tell'

export interface GateProps {
  ext: TkExt
  isInProcessing?: unknown
}

/** Refuses what the strongest head can't do, and says so. */
export function isRefusedOnCylinder(ext: TkExt): boolean {
  const isRefused = isCylinderWithCross(ext)
  if (isRefused) tell(ext, 'device.process.cylinder_red_cross_warning_tip', 'deviceNoConnect')
  return isRefused
}

/**
 * Stands before a job and before framing. When they start at the machine's origin, the head goes there first, and the
 * user goes on when it has arrived.
 */
export function useZeroPointGate(props: GateProps, goOn: () => void) {
  const { ext } = props
  const prompt = reactive({ isOpen: false, hasArrived: false })

  // With an alarm or without the machine there is nothing to go on with.
  const { device } = ext.processing
  watch(
    () => ext.deviceErrorManager.isShowDeviceErrorModal.value || device.currentStatus === PROCESSING_EVENT.DISCONNECT,
    (isOver) => {
      if (isOver) prompt.isOpen = false
    },
  )

  async function press(): Promise<void> {
    if (!ext.connected) return tell(ext, 'device.status.please_connect_device', 'deviceNoConnect')
    if (ext.lacksKey) return tell(ext, 'device.process.no_key_lock', 'deviceNoKeyLock')
    if (!ext.isAbsoluteLocation || props.isInProcessing) return goOn()
    prompt.hasArrived = false
    prompt.isOpen = true
    try {
      await ext.movingLaserHead({ direction: DIRECTION.CENTER })
      prompt.hasArrived = true
    } catch (error) {
      ext.logError('the head did not return to its origin', error)
      prompt.isOpen = false
      // A lost connection is told anyway.
      if (ext.connected) tell(ext, 'device.process.request_status_fail', 'deviceNoConnect')
    }
  }

  function confirm(): void {
    prompt.isOpen = false
    goOn()
  }

  return { prompt, press, confirm }
}
