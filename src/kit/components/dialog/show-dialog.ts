import { h, reactive } from 'vue'
import { mountComponent } from '../../base'
import { DialogAction } from './actions'
import Dialog from './Dialog.vue'

export type DialogOptions = Omit<InstanceType<typeof Dialog>['$props'], 'show' | 'onUpdate:show'>

/** Fulfilled when the user confirms, rejected with the action otherwise; closing by overlay or back leaves it open. */
export function showDialog(options: DialogOptions): Promise<DialogAction> {
  return new Promise((resolve, reject) => {
    const state = reactive({ show: true })
    const callback = (action: DialogAction) => {
      options.callback?.(action)
      if (action === DialogAction.CONFIRM) resolve(action)
      else reject(action)
    }
    const view = mountComponent({
      render: () =>
        h(Dialog, {
          messageAlign: 'left',
          teleport: 'body',
          transitionAppear: true,
          ...options,
          show: state.show,
          callback,
          'onUpdate:show': (show: boolean) => {
            state.show = show
          },
          onClosed: () => view.unmount(),
        }),
    })
  })
}

/** Shows a dialog that can be confirmed or cancelled. */
export const showConfirmDialog = (options: DialogOptions): Promise<DialogAction> =>
  showDialog({ showCancelButton: true, ...options })
