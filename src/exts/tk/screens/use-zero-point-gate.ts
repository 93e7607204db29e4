import { DIRECTION } from '@lathmere/common'
import { isWorking, type PageForm } from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { reactive, watch } from 'vue'
import { isCylinderWithCross } from '../checks'
import { isFromOrigin, type Tk } from '../info'
import { showTip } from './show-tip'

interface GateProps {
  machine: Tk
  /** The values of the mode in which is framed or burnt. */
  form?: PageForm
}

/** Refuses what the strongest head can't do, and says so. */
export function isRefusedOnCylinder(machine: Tk, mode: string): boolean {
  const isRefused = isCylinderWithCross(machine.info, { mode })
  if (isRefused) showTip(machine, 'device.process.cylinder_red_cross_warning_tip', 'deviceNoConnect')
  return isRefused
}

/**
 * Stands before a job and before framing. When they start at the machine's origin, the head goes there first, and the
 * user goes on when it has arrived.
 */
export function useZeroPointGate(props: GateProps, goOn: () => void) {
  const { machine } = props
  const prompt = reactive({ isOpen: false, hasArrived: false })

  // With an alarm or without the machine there is nothing to go on with.
  watch(
    () => machine.alarms.isShown.value || !machine.driver,
    (isOver) => {
      if (isOver) prompt.isOpen = false
    },
  )

  async function press(): Promise<void> {
    const { driver, info } = machine
    if (!driver) return showTip(machine, 'device.status.please_connect_device', 'deviceNoConnect')
    if (info.isUsbKeyLock === false) return showTip(machine, 'device.process.no_key_lock', 'deviceNoKeyLock')
    // On pads the head goes there with the frame itself.
    if (isPad() || !isFromOrigin(props.form ?? {}) || isWorking(machine)) return goOn()
    prompt.hasArrived = false
    prompt.isOpen = true
    try {
      await driver.move({ direction: DIRECTION.CENTER })
      prompt.hasArrived = true
    } catch (error) {
      machine.app.log.error('the head did not return to its origin', error)
      prompt.isOpen = false
      // A lost connection is told anyway.
      if (machine.driver) showTip(machine, 'device.process.request_status_fail', 'deviceNoConnect')
    }
  }

  function confirm(): void {
    prompt.isOpen = false
    goOn()
  }

  return { prompt, press, confirm }
}
