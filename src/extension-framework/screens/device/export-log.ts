import { driverOf, Refused } from '../../checks/checks'
import type { Machine } from '../../machine/machine'

/** Gives the user the log that the machine keeps, as a file of this name. */
export async function exportLog(machine: Machine, name = 'lmr_device_log.gz'): Promise<void> {
  const { app } = machine
  try {
    await app.files.saveLargeFile(await driverOf(machine).readLog!(), name)
    app.showToast('device.setting.export_success', 'success')
  } catch (error) {
    if (error instanceof Refused) return
    app.log.error('the log was not exported', error)
    app.track('exportGCode', { result: 'fail', type: 'too_large' })
    app.showToast('device.setting.export_fail', 'error')
  }
}
