import { reactive } from 'vue'
import { pass, Refused } from '../checks/checks'
import { isWorking, type Machine } from '../machine/machine'
import { downloadFirmware, installFirmware, isFirmwareThere, type FirmwareOffer } from './firmware'

export type FirmwareStep =
  'changeLog' | 'changeLogForce' | 'appVersionLow' | 'download' | 'upload' | 'updating' | 'success' | 'failed'

/** The last two percent are for the machine, which starts anew. */
const MOST_SENT = 98

/** Leads a machine from its old firmware to the new one. */
export function useFirmwareUpdate(machine: Machine, offer: FirmwareOffer) {
  const { host, model } = machine
  const { latestVersion, appVersionLow, forceUpdate } = offer
  const currentVersion = machine.info.version
  const state = reactive({
    step: (appVersionLow ? 'appVersionLow' : forceUpdate ? 'changeLogForce' : 'changeLog') as FirmwareStep,
    percent: 0,
    /** Where the last attempt failed. */
    failedAt: 'download' as 'download' | 'update',
  })
  let isRunning = false

  const track = (result: object) => host.track('updateFirmware', { ...result, currentVersion, latestVersion })

  function go(step: FirmwareStep): void {
    state.step = step
    state.percent = 0
  }
  const follow = (most: number) => (share: number) => (state.percent = Math.min(most, Math.floor(share * 100)))

  /** Until the machine is free the notice stays. */
  async function isFree(): Promise<boolean> {
    if (!machine.driver) {
      host.tell('device.firmware.empty_ext')
      return false
    }
    if (isWorking(machine)) {
      track({ result: 'fail', type: 'busy' })
      host.tell('device.firmware.busy_tips')
      return false
    }
    try {
      await pass(machine, model.checks.change)
      return true
    } catch (error) {
      host.log.error('firmware', error)
      if (!(error instanceof Refused)) host.tell('common.network_error')
      return false
    }
  }

  async function update(): Promise<void> {
    if (isRunning) return
    isRunning = true
    try {
      if (await isFree()) await install()
    } finally {
      isRunning = false
    }
  }

  async function install(): Promise<void> {
    // Over a cable the machine itself says when it is done.
    const hasToBeAsked = !!machine.driver?.readVersion
    try {
      state.failedAt = 'download'
      go('download')
      const paths = await downloadFirmware(machine, offer, follow(100))
      state.failedAt = 'update'
      go('upload')
      await installFirmware(machine, offer, paths, follow(MOST_SENT))
      go('updating')
      state.percent = MOST_SENT
      if (hasToBeAsked && !(await isFirmwareThere(machine, offer)))
        throw new Error('the machine did not come back with the new version')
      offer.forceUpdate = false
      go('success')
      track({ result: 'success' })
      await host.refresh(machine).catch((error) => host.log.warn('after the firmware update', error))
    } catch (error) {
      host.log.error('firmware', error)
      track({ result: 'fail', type: state.failedAt })
      go('failed')
    } finally {
      if (!machine.driver) host.reconnect(machine)
    }
  }

  return { state, update }
}
