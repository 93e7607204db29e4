import { KeepAliveMessage, ModalService, mountDialog } from '@/kit'
import FirmwareDialog from '../firmware/FirmwareDialog.vue'
import { provideMessageServices } from './message-services'

/** Toasts and dialogs of all extensions. A new toast takes the place of the last one. */
export const modal = new ModalService({ replaces: 'any' })

const keepAlive = new KeepAliveMessage(modal)

/** The machines whose firmware is spoken of. */
const shown = new Set<object>()

provideMessageServices({
  offerFirmware(machine) {
    if (shown.has(machine)) return
    shown.add(machine)
    mountDialog(FirmwareDialog, { machine, onClose: () => shown.delete(machine) })
  },
  showAlarms: (alarms) => modal.showDeviceErrorModal(alarms),
  showKeepAlive: (record) => keepAlive.showKeepAliveMessage(record),
  closeKeepAlive: keepAlive.cleanKeepAliveMessage,
  hideKeepAlive: keepAlive.hide,
  showLastKeepAlive: keepAlive.showlastKeepAliveMessageIfExist,
})
