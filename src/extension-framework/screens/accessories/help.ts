/*
 * Supplies the help and the dialogs around linking and forgetting accessories. `joinNames` turns
 * keys into one translated text of several lines, for the pairing help here and for the tips of
 * the fan's modes. Forgetting runs while its dialog is still open, so that the dialog closes only
 * after the machine has answered or failed to.
 */
import { showConfirmDialog, showDialog, translate } from '@/kit'
import { nameOf, type ListedAccessory } from '../../accessories/records'
import type { Machine } from '../../machine/machine'
import { connected } from '../../checks/checks'
import { changeSetting } from '../device/change'

/** Why an accessory may not be found; nothing without a site. */
export const supportPage = ({ app }: Machine): string | undefined => app.site('/article/1719')

const HOW_TO_CONNECT = [
  'device.plugin.currentSupport',
  'device.plugin.currentSupport1',
  'device.plugin.currentSupport2',
  'device.plugin.currentSupport3',
  'device.plugin.connectionReminder',
]

/** Several texts below each other. */
export const joinNames = (keys: readonly string[]): string => keys.map((key) => translate(key).trim()).join('\n')

export function explainPairing(): void {
  const look = { showClose: true, confirmButtonText: translate('ipad.dialog.got_it') }
  // Nothing waits for this dialog, so a rejection from it is dropped.
  showDialog({ ...look, title: translate('common.dialog.tips'), message: joinNames(HOW_TO_CONNECT) }).catch(
    () => undefined,
  )
}

/** Has the machine forget an accessory, when the user agrees. */
export function forgetAccessory(machine: Machine, accessory: ListedAccessory): void {
  const name = translate(...nameOf(accessory))
  const { accessories } = machine.driver ?? {}
  const { app } = machine
  app.track('buttonClick', { elementId: 'forgetDevice' })
  showConfirmDialog({
    icon: 'warning',
    title: translate('device.plugin.confirmIgnore', { deviceName: name }),
    message: translate('device.plugin.ignoreAccessoryWarning'),
    confirmButtonText: translate('device.plugin.ignoreDevice'),
    confirmButtonColor: 'var(--vrk-danger)',
    cancelButtonText: translate('device.plugin.cancel'),
    async beforeClose(action) {
      // Any other way out closes at once, with nothing sent.
      if (action !== 'confirm') return true
      app.track('dialogOperation', { name, type: 'true' })
      const forget = async () => {
        // A false answer becomes an error, because `changeSetting` takes whatever does not throw
        // for success. The list is read again only once the accessory is gone.
        if (!(await accessories?.forget(accessory.id))) throw new Error('it was not forgotten')
        await accessories?.refresh()
      }
      // Its result is not needed: after a failure the user has been told, and the dialog closes
      // all the same.
      await changeSetting(machine, 'forgetAccessory', forget, [connected])
      return true
    },
  }).catch(() => undefined)
}
