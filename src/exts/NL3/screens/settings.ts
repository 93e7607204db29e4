import { change, exportRow, logRow, switchRow, usageSection, writeConfig, type SettingEntry } from '@lathmere/framework'
import { watchForFlames } from '../checks'
import type { Nl3 } from '../info'

async function switchFlameAlarm(machine: Nl3, isOn: boolean): Promise<void> {
  if (isOn) {
    await change(machine, 'flameLevelHLSelect', () => watchForFlames(machine))
    return
  }
  const answer = await machine.host.ask({
    ...{ title: 'device.modal.tip', content: 'device.setting.flame_alarm_confirm' },
    ...{ yes: 'device.common.yes', no: 'device.common.no' },
  })
  if (answer === 'yes') await writeConfig(machine, { flameLevelHLSelect: 0 })
}

/** What the user changes on the machine itself. */
export const settings = (machine: Nl3, exportProgram: () => unknown) => (): readonly SettingEntry[] => {
  const { fillLightBrightness = 0, purifierTimeout = 5, flameLevelHLSelect, beepEnable } = machine.info
  return [
    usageSection(machine.info),
    {
      ...{ id: 'deviceSetting', label: 'device.setting.setting' },
      formData: [
        {
          ...{ id: 'fillLight', type: 'sliderTips', label: 'device.setting.fill_light_brightness' },
          value: Math.round((fillLightBrightness / 255) * 100),
          attrs: {
            ...{ min: 0, max: 100, step: 1, fractionDigits: 0, suffix: '%' },
            onUpdateValue: (percent: number) =>
              writeConfig(machine, { fillLightBrightness: Math.round((percent * 255) / 100) }),
          },
        },
        {
          ...{ id: 'purifierTimeout', type: 'sliderTips', label: 'device.setting.purifier_timeout' },
          value: purifierTimeout,
          attrs: {
            ...{ min: 5, max: 120, step: 1, fractionDigits: 0, suffix: 's' },
            onUpdateValue: (seconds: number) => writeConfig(machine, { purifierTimeout: seconds }),
          },
        },
        switchRow('flameSensitivity', 'device.setting.flame_alarm', flameLevelHLSelect, (isOn) =>
          switchFlameAlarm(machine, isOn),
        ),
        {
          ...switchRow('beepEnable', 'device.setting.beeper_enable', beepEnable, (isOn) =>
            writeConfig(machine, { beepEnable: isOn }),
          ),
          tips: { content: 'device.setting.beeper_enable_tip' },
        },
        exportRow(machine, exportProgram),
        logRow(machine),
      ],
    },
  ]
}
