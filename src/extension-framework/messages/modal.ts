import { KeepAliveMessage, ModalService } from '@/kit'
import { provideMessageServices } from './message-services'

/** Toasts and dialogs of all extensions. A new toast takes the place of the last one. */
export const modal = new ModalService({ replaces: 'any' })

const keepAlive = new KeepAliveMessage(modal)

provideMessageServices({
  showDeviceError: (ext) => modal.showDeviceErrorModal(ext.deviceErrorManager),
  showKeepAlive: (record) => keepAlive.showKeepAliveMessage(record),
  closeKeepAlive: keepAlive.cleanKeepAliveMessage,
})
