import { ref } from 'vue'
import { isPad, showDialog, translate } from '@/kit'
import { Refused } from '../../checks/checks'
import { making } from '../../job/job'
import { makePrograms } from '../../job/make-programs'
import { prepareJob } from '../../job/prepare-job'
import { exportJob } from '../../job/send-run'
import type { Machine } from '../../machine/machine'
import { frameSettings } from '../../machine/offers'
import { modal } from '../../messages/modal'

async function exportProgram(machine: Machine, signal: AbortSignal): Promise<unknown> {
  const prepared = await prepareJob(machine, await machine.app.page('export'), 'export', signal)
  return exportJob(machine, await makePrograms(machine, prepared, frameSettings(machine), signal))
}

/** What every model's settings may ask of the application. */
export function useDeviceActions(machine: Machine) {
  const { app } = machine
  const shouldUpdate = ref(false)
  const hasUpdated = ref(false)
  let isExporting = false

  /** Whether there is newer software for the machine's model. */
  async function checkExtVersion(): Promise<void> {
    if (!hasUpdated.value) shouldUpdate.value = await app.packages.hasUpdate(machine, isPad() ? 'pad' : 'mobile')
  }

  async function updateExt(): Promise<void> {
    hasUpdated.value = await app.packages.update(machine)
  }

  /** The network of a machine carries its name, and ends with it. */
  async function modifyDeviceName(): Promise<boolean> {
    return showDialog({
      title: translate('mobile.connect.modify_device_name'),
      message: translate('mobile.connect.modify_device_name_dialog_tip'),
      confirmButtonText: translate('mobile.common.confirm'),
      cancelButtonText: translate('mobile.common.cancel'),
      showCancelButton: true,
      closeOnClickOverlay: false,
    }).then(
      () => true,
      () => false,
    )
  }

  async function exportGcode(make = exportProgram): Promise<void> {
    if (isExporting) return
    isExporting = true
    try {
      await making.export.run((signal) => make(machine, signal))
    } catch (error) {
      if (error instanceof Refused) {
        // A user who is told about elements that aren't set up wants to set them.
        if (error.elements.length) app.router.back()
        return
      }
      app.log.error('the program was not exported', error)
      modal.showToast({ msg: 'device.setting.export_fail', icon: 'error' })
    } finally {
      isExporting = false
    }
  }

  return { shouldUpdate, hasUpdated, checkExtVersion, updateExt, modifyDeviceName, exportGcode }
}
