import { PROCESSING_MODE } from '@lathmere/common'
import { changeSetting, messageServices, openWizard } from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { defineAsyncComponent } from 'vue'
import type { Vr1 } from '../info'

const wizard = defineAsyncComponent(() => import('./ExtenderWizard.vue'))

/** Opens the installation of the extender. Leaving it stops the machine, so that must be free. */
export const openExtenderWizard = (machine: Vr1): Promise<boolean> =>
  changeSetting(machine, 'extenderWizard', () => {
    messageServices.closeKeepAlive?.()
    return openWizard(machine, wizard, '/extender-wizard')
  })

/** An extender that was never lined up burns beside the design: whoever wants to mend that is told until he can. */
export async function offerExtenderWizard(machine: Vr1): Promise<void> {
  const { editor } = machine.app
  const open = async () => {
    if ((await openExtenderWizard(machine)) || editor.page.mode !== PROCESSING_MODE.LASER_EXTENDER) return
    await offerExtenderWizard(machine)
  }
  const content = 'device.laser_extend.extend_install_calibration_entry'
  const go = 'device.laser_extend.go'
  if (isPad())
    return messageServices.showKeepAlive?.({
      content,
      linkText: go,
      customCb: () => void open(),
    })
  const title = 'device.laser_extend.extend_install_calibration'
  const answer = await machine.app.ask({ title, content, yes: go, no: 'common.msg.cancel' })
  if (answer === 'yes') await open()
}
