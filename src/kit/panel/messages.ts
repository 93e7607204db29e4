import { ModalService } from '../modal'

/** Dialogs and toasts of the forms. */
export const formModal = new ModalService({ replaces: 'any' })

/** Says why something cannot be done now; said again, it takes the place of the last time. */
export const showRefusal = (msg: string, uniqueId: string = msg): void =>
  void formModal.showToast({ msg, icon: 'info', wordBreak: 'break-word', uniqueId })
