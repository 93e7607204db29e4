import {
  buttonRow,
  change,
  exportRow,
  groupRow,
  logRow,
  switchRow,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { ANY_TIME, slider, usage } from '../../flatbed/settings'
import { OFFLINE_JOBS } from '../http-api'
import type { Nl1 } from '../info'

function offlineJobs(machine: Nl1): SettingItem {
  const { offlineSelectKeys: chosen = [] } = machine.info
  return groupRow(
    'offlineSelectKeys',
    'device.nl1.offline_jobs',
    OFFLINE_JOBS.map(({ key, label }) =>
      switchRow(key, label, chosen.includes(key), (isOn) => {
        const others = chosen.filter((other) => other !== key)
        return writeConfig(machine, { offlineSelectKeys: isOn ? [...others, key] : others }, ANY_TIME)
      }),
    ),
  )
}

/** Back to how the machine has left the factory; the user is asked before. */
async function reset(machine: Nl1, part: 'blade' | 'camera'): Promise<void> {
  const { host } = machine
  const question = { title: 'common.dialog.tips', content: 'device.common.reset_tips' }
  if ((await host.ask({ ...question, yes: 'device.common.yes', no: 'device.common.no' })) !== 'yes') return
  if (await change(machine, `reset ${part}`, () => machine.driver!.reset(part)))
    host.tell('device.common.reset_success')
}

const resetRow = (machine: Nl1, part: 'blade' | 'camera', label: string): SettingItem =>
  groupRow(`${part}ResetGroup`, label, [
    buttonRow(`${part}Reset`, 'device.common.reset', { onClick: () => reset(machine, part) }),
  ])

/** What the user changes on the machine itself. */
export const settings = (machine: Nl1, exportProgram: () => unknown) => (): readonly SettingEntry[] => [
  usage(machine.info),
  {
    ...{ id: 'deviceSetting', label: 'device.setting.setting' },
    formData: [
      slider(machine, 'fillLight', 'fill_light_brightness', { min: 0, max: 100, suffix: '%' }),
      slider(machine, 'purifierTimeout', 'purifier_timeout', { min: 5, max: 120, suffix: 's' }),
      {
        ...switchRow('beepEnable', 'device.setting.beeper_enable', machine.info.beepEnable, (beepEnable) =>
          writeConfig(machine, { beepEnable }, ANY_TIME),
        ),
        tips: { content: 'device.setting.beeper_enable_tip' },
      },
      offlineJobs(machine),
      resetRow(machine, 'camera', 'device.nl1.camera_calibration'),
      resetRow(machine, 'blade', 'device.setting.cut_press_title'),
      exportRow(machine, exportProgram),
      logRow(machine),
    ],
  },
]
