import { KeepAliveMessage, ModalService, mountDialog } from '@/kit'
import FirmwareDialog from '../firmware/FirmwareDialog.vue'
import { provideMessageServices } from './message-services'

/** Toasts and dialogs of all extensions. A new toast takes the place of the last one. */
export const modal = new ModalService({ replaces: 'any' })

const keepAlive = new KeepAliveMessage(modal)

let isFirmwareShown = false

provideMessageServices({
  offerFirmware(machine) {
    if (isFirmwareShown) return
    isFirmwareShown = true
    mountDialog(FirmwareDialog, { machine, onClose: () => (isFirmwareShown = false) })
  },
  showAlarms: (alarms) => modal.showDeviceErrorModal(alarms),
  showKeepAlive: (record) => keepAlive.showKeepAliveMessage(record),
  closeKeepAlive: keepAlive.cleanKeepAliveMessage,
})
