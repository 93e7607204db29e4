import { driverOf, Refused } from '../../checks/checks'
import type { Machine } from '../../machine/machine'

/** Gives the user the log that the machine keeps, as a file of this name. */
export async function exportLog(machine: Machine, name = 'lmr_device_log.gz'): Promise<void> {
  const { host } = machine
  try {
    await host.files.saveLargeFile(await driverOf(machine).readLog!(), name)
    host.showToast('device.setting.export_success', 'success')
  } catch (error) {
    if (error instanceof Refused) return
    host.log.error('the log was not exported', error)
    host.track('exportGCode', { result: 'fail', type: 'too_large' })
    host.showToast('device.setting.export_fail', 'error')
  }
}
