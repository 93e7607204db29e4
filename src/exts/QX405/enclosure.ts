import { PROCESSING_EVENT } from '@lathmere/common'
import { change, switchRow, type Report } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import type { Vr1 } from '../vr1-series/info'

const PEDAL = '5'
const { BEFORE_START, PAUSE_PROCESS } = PROCESSING_EVENT

/** The machine itself does not say why its pedal does nothing. */
export function warnAtPedal({ info, host }: Vr1, { module, type, info: button }: Report): void {
  if (module !== 'BUTTON' || type !== 'SHOERT_PRESS' || button !== PEDAL) return
  const isWaiting = info.status === BEFORE_START || info.status === PAUSE_PROCESS
  if (isWaiting && info.isCoverOpen && info.gapCheckWithKey && !info.gapCheck)
    host.tell('device.qx405.enclosure_turn_enclosure', 'warning')
}

/** Lets a job be started with the pedal or the button while the enclosure is open; who wants that is warned. */
export const enclosureRow = (machine: Vr1): SettingItem =>
  switchRow(
    'openEnclosure',
    'device.vr3.enclosureopened_processing',
    machine.info.gapCheckWithKey === false,
    (isAllowed) =>
      change(machine, 'gapCheckWithKey', async () => {
        const { host, driver } = machine
        const warning = { title: 'common.dialog.tips', content: 'device.qx405.processing_when_protective' }
        const answers = { yes: 'device.qx405.confirm', no: 'device.qx405.cancel' }
        if (isAllowed && (await host.ask({ ...warning, ...answers })) !== 'yes') return
        const values = { gapCheckWithKey: !isAllowed }
        await driver!.configure(values, 'gapCheckWithKey')
        machine.update(values)
        host.track('switch', { name: 'desktopSwitch', type: isAllowed ? 'on' : 'off' })
      }),
  )
