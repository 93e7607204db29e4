/*
 * Builds the rows of the machine's settings page and names its powered head. settings sets up a
 * watch that holds the fan down while a purifier is connected, then returns a function that builds
 * the rows anew from machine.info at each call. Rows show what the machine has told; most changes
 * go back through writeConfig, while the flame alarm takes a longer way and some rows merely open
 * a page. settings should be called synchronously during a component's setup, as Vue then stops
 * the watch with the component.
 */
import {
  changeSetting,
  exportRow,
  logRow,
  switchRow,
  usageSection,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import { translate, type SettingItem } from '@lathmere/kit'
import { watchForFlames } from '../checks'
import { watchEffect } from 'vue'
import { calibratedHead } from '../head-records'
import { HEADS, wattsOf } from '../heads'
import type { Nl3 } from '../info'

/**
 * The two directions differ. Switching on goes through changeSetting and watchForFlames, while
 * switching off first asks the user and writes level 0 on a yes; any other answer leaves the alarm
 * as it was.
 */
async function switchFlameAlarm(machine: Nl3, isOn: boolean): Promise<void> {
  if (isOn) {
    await changeSetting(machine, 'flameLevelHLSelect', () => watchForFlames(machine))
    return
  }
  const answer = await machine.app.ask({
    title: 'device.modal.tip',
    content: 'device.setting.flame_alarm_confirm',
    yes: 'device.common.yes',
    no: 'device.common.no',
  })
  if (answer === 'yes') await writeConfig(machine, { flameLevelHLSelect: 0 })
}

/** Gears of the purifier, as the machine tells them; its fan by itself can do more. */
const AIRFLOWS = [105, 150, 200, 255]
/**
 * A count of gears, not an index: the slice leaves 105 and 150, and the highest speed allowed is
 * the entry at 2 - 1, which is 150.
 */
const WITH_PURIFIER = 2

/** Pages of their own. */
const page = ({ app }: Nl3, id: string, label: string): SettingItem => ({
  id,
  label,
  type: 'text',
  arrow: true,
  // The id serves as the path as well, so it has to match a route of the app.
  onClick: () => app.router.push(`/${id}`),
})

/** The calibration of the head that is fitted: knives are calibrated elsewhere. */
function calibration(machine: Nl3): SettingItem {
  // Decides both the label and whether the row is shown: it is hidden when the fitted head has no
  // calibration here or the machine has no driver.
  const head = calibratedHead(machine.info.active)
  return {
    id: 'calibration',
    type: 'text',
    arrow: true,
    hidden: !head || !machine.driver,
    label:
      head === 'printer'
        ? 'device.nl2.setting_of_calibration.ink_calibration'
        : 'device.nl2.setting_of_calibration.laser_calibration',
    onClick: () => machine.update({ isCalibrating: true }),
  }
}

/**
 * Shows the lowest gear that is not below the machine's speed: 120 falls on 150, the second gear.
 * Above the last gear on offer the last one is shown, so 200 with a purifier also reads as 150.
 * Choosing a gear writes its speed, not its number.
 */
function airflow(machine: Nl3): SettingItem {
  const { hasPurifier, purifierSpeed = AIRFLOWS[0] } = machine.info
  const speeds = hasPurifier ? AIRFLOWS.slice(0, WITH_PURIFIER) : AIRFLOWS
  return {
    id: 'purifierSpeed',
    type: 'picker',
    label: 'device.plugin.purifierMode',
    value: speeds.find((speed) => speed >= purifierSpeed) ?? speeds.at(-1),
    attrs: {
      options: speeds.map((value, index) => ({ value, label: String(index + 1) })),
      onUpdateValue: (speed: number) => writeConfig(machine, { purifierSpeed: speed }),
    },
  }
}

/** Settings of the machine itself. */
export function settings(machine: Nl3, exportProgram: () => unknown): () => readonly SettingEntry[] {
  // With a purifier in its way, the fan must not draw as much as it can.
  watchEffect(() => {
    // An unknown speed counts as 0 and triggers nothing. A speed of 200 with a purifier is set to
    // 150, and once the machine tells 150 the condition no longer holds, so the watch does not
    // keep writing.
    const { hasPurifier, purifierSpeed = 0 } = machine.info
    const most = AIRFLOWS[WITH_PURIFIER - 1]
    if (machine.driver && hasPurifier && purifierSpeed > most) void writeConfig(machine, { purifierSpeed: most })
  })
  return () => entries(machine, exportProgram)
}

function entries(machine: Nl3, exportProgram: () => unknown): readonly SettingEntry[] {
  // The defaults stand in for what the machine has not told yet. Brightness runs from 0 to 255
  // there and in percent here: 128 is shown as 50, and 50 is written as 127.5 rounded to 128, so a
  // chosen percentage survives the way there and back.
  const { fillLightBrightness = 0, purifierTimeout = 5, flameLevelHLSelect, beepEnable } = machine.info
  const { purifierBlockAlarm, workingMode } = machine.info
  return [
    usageSection(machine.info),
    {
      id: 'deviceSetting',
      label: 'device.setting.setting',
      formData: [
        {
          id: 'fillLight',
          type: 'sliderTips',
          label: 'device.setting.fill_light_brightness',
          value: Math.round((fillLightBrightness / 255) * 100),
          attrs: {
            min: 0,
            max: 100,
            step: 1,
            fractionDigits: 0,
            suffix: '%',
            onUpdateValue: (percent: number) =>
              writeConfig(machine, { fillLightBrightness: Math.round((percent * 255) / 100) }),
          },
        },
        {
          id: 'purifierTimeout',
          type: 'sliderTips',
          label: 'device.setting.purifier_timeout',
          value: purifierTimeout,
          attrs: {
            min: 5,
            max: 120,
            step: 1,
            fractionDigits: 0,
            suffix: 's',
            onUpdateValue: (seconds: number) => writeConfig(machine, { purifierTimeout: seconds }),
          },
        },
        airflow(machine),
        switchRow('purifierBlockAlarm', 'device.setting.purifier_check', purifierBlockAlarm, (isOn) =>
          writeConfig(machine, { purifierBlockAlarm: isOn }),
        ),
        switchRow('workingMode', 'device.setting.stop_move', workingMode === 'NORMAL', (isOn) =>
          writeConfig(machine, { workingMode: isOn ? 'NORMAL' : 'HANDLE' }),
        ),
        switchRow('flameSensitivity', 'device.setting.flame_alarm', flameLevelHLSelect, (isOn) =>
          switchFlameAlarm(machine, isOn),
        ),
        {
          ...switchRow('beepEnable', 'device.setting.beeper_enable', beepEnable, (isOn) =>
            writeConfig(machine, { beepEnable: isOn }),
          ),
          tips: { content: 'device.setting.beeper_enable_tip' },
        },
        calibration(machine),
        {
          ...page(machine, 'secondary-calibration', 'editor.camera_location_calibration.snapshot_preview_calibration'),
          hidden: !machine.driver,
        },
        page(machine, 'brush-manage', 'device.nl2.pen_manger'),
        page(machine, 'ink-print-head-test', 'device.nl2.ink_maintenance'),
        exportRow(machine, exportProgram),
        logRow(machine),
      ],
    },
  ]
}

/** Name of the powered head, as users know it. */
export function headText({ active }: { active: number }): string {
  // Only powered heads are searched, by the code of the active one. The watts are added where the
  // code has any, and a code that no powered head lists gives a dash.
  const head = Object.values(HEADS).find(({ codes, isActive }) => isActive && codes.includes(active))
  const watts = wattsOf(active)
  return head ? translate(head.label) + (watts ? ` ${watts} W` : '') : '-'
}
