import { connected, switchRow, writeConfig } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import type { Vr, VrInfo } from '../info'

/** Checks for settings that can be changed while the machine works. */
export const ANY_TIME = [connected]

interface CommonSettings extends VrInfo {
  readonly workingMode?: string
  readonly beepEnable?: boolean
  readonly purifierTimeout?: number
}

/** Settings that the machines of both generations have. */
export function commonRows(machine: Vr<any, any>, shortestExhaust: number): Record<string, SettingItem> {
  const { workingMode, gapCheck, beepEnable, purifierTimeout, purifierExist }: CommonSettings = machine.info
  return {
    handHeld: switchRow('handHeld', 'device.setting.stop_move', workingMode === 'NORMAL', (isOn) =>
      writeConfig(machine, { workingMode: isOn ? 'NORMAL' : 'HANDLE' }),
    ),
    cover: {
      ...switchRow('openGapStop', 'device.setting.open_gap_stop_work', gapCheck, (isOn) =>
        writeConfig(machine, { gapCheck: isOn }),
      ),
      tips: { content: 'device.setting.open_gap_stop_tips' },
    },
    beeper: {
      ...switchRow('beepEnable', 'device.setting.beeper_enable', beepEnable, (isOn) =>
        writeConfig(machine, { beepEnable: isOn }, { checks: ANY_TIME }),
      ),
      tips: { content: 'device.setting.beeper_enable_tip' },
    },
    exhaust: {
      id: 'purifierTimeout',
      type: 'sliderTips',
      label: 'device.setting.purifier_timeout',
      value: purifierTimeout ?? 10,
      hidden: !purifierExist,
      attrs: {
        min: shortestExhaust,
        max: 600,
        fractionDigits: 0,
        suffix: 's',
        onUpdateValue: (seconds: number) =>
          writeConfig(machine, { purifierTimeout: seconds }, { key: 'setPurifierTimeout', checks: ANY_TIME }),
      },
    },
  }
}
