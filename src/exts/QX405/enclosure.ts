import { changeSetting, switchRow, type Report } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { isPedalIgnored } from '../vr/pedal'
import type { Vr1 } from '../vr1-series/info'

export function warnAtPedal({ info, app }: Vr1, report: Report): void {
  if (isPedalIgnored(info, report)) app.showToast('device.qx405.enclosure_turn_enclosure', 'warning')
}

/** Lets a job be started with the pedal or the button while the enclosure is open; who wants that is warned. */
export const enclosureRow = (machine: Vr1): SettingItem =>
  switchRow(
    'openEnclosure',
    'device.vr3.enclosureopened_processing',
    machine.info.gapCheckWithKey === false,
    (isAllowed) =>
      changeSetting(machine, 'gapCheckWithKey', async () => {
        const { app, driver } = machine
        const warning = { title: 'common.dialog.tips', content: 'device.qx405.processing_when_protective' }
        const answers = { yes: 'device.qx405.confirm', no: 'device.qx405.cancel' }
        if (isAllowed && (await app.ask({ ...warning, ...answers })) !== 'yes') return
        const values = { gapCheckWithKey: !isAllowed }
        await driver!.configure(values, 'gapCheckWithKey')
        machine.update(values)
        app.track('switch', { name: 'desktopSwitch', type: isAllowed ? 'on' : 'off' })
      }),
  )
