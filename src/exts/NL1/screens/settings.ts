/*
 * Builds the settings list of one machine. The outer call binds the machine and the function that
 * exports its program, and the function it returns makes the entries anew from machine.info
 * whenever it is called. Switches send what the user changed through writeConfig, whereas resets
 * go to the driver after a question and wizards open as dialogs. Entries that a phone has no room
 * for stay in the list but are marked hidden.
 */
import {
  buttonRow,
  changeSetting,
  exportRow,
  groupRow,
  logRow,
  switchRow,
  usageSection,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import { isPad, type SettingItem } from '@lathmere/kit'
import { defineAsyncComponent, type Component } from 'vue'
import { ANY_TIME, slider } from '../../flatbed/settings'
import { OFFLINE_JOBS } from '../http-api'
import type { Nl1 } from '../info'
import { openWizard } from '../wizards/open'

/**
 * Vue loads a wizard's code when it is first rendered, not together with the settings.
 */
const BladeWizard = defineAsyncComponent(() => import('../wizards/BladeWizard.vue'))
const BacklashWizard = defineAsyncComponent(() => import('../wizards/BacklashWizard.vue'))

/** Settings for the drawings on paper that the machine finds and works on by itself. */
function offlineJobs(machine: Nl1): SettingEntry {
  // A machine that reports no keys at all counts as one with nothing chosen.
  const { offlineSelectKeys: chosen = [] } = machine.info
  return {
    id: 'offlineSelectKeys',
    label: 'device.nl1.offline_jobs',
    hidden: !isPad(),
    formData: OFFLINE_JOBS.map(({ key, label }) =>
      switchRow(key, label, chosen.includes(key), (isOn) => {
        // The key is taken out in either case, so switching it on can't double it: from ['a',
        // 'b'], switching 'a' on gives ['b', 'a'], and switching it off gives ['b'].
        const others = chosen.filter((other) => other !== key)
        return writeConfig(machine, { offlineSelectKeys: isOn ? [...others, key] : others }, ANY_TIME)
      }),
    ),
  }
}

/** Back to how the machine has left the factory; the user is asked before. */
async function resetPart(machine: Nl1, part: 'blade' | 'camera'): Promise<void> {
  const { app } = machine
  const question = { title: 'common.dialog.tips', content: 'device.common.reset_tips' }
  // Any answer but 'yes' ends here, before the driver is touched.
  if ((await app.ask({ ...question, yes: 'device.common.yes', no: 'device.common.no' })) !== 'yes') return
  // The driver is looked up when this runs, so it is the one of that moment and not the one from
  // before the question.
  const reset = () => machine.driver!.reset(part)
  if (await changeSetting(machine, `reset ${part}`, reset, undefined, 'device.common.reset_fail'))
    app.showToast('device.common.reset_success')
}

/**
 * The part goes into the id, so the two buttons stay apart as cameraReset and bladeReset.
 */
const resetButton = (machine: Nl1, part: 'blade' | 'camera'): SettingItem =>
  buttonRow(`${part}Reset`, 'device.common.reset', { onClick: () => resetPart(machine, part) })

/** Opens a wizard, for which phones have no room. */
const wizardButton = (machine: Nl1, id: string, wizard: Component): SettingItem =>
  buttonRow(id, 'device.laser_extend.calibrate', { onClick: () => openWizard(machine, wizard) }, !isPad())

/** Settings of the machine itself. */
export const settings = (machine: Nl1, exportProgram: () => unknown) => (): readonly SettingEntry[] => [
  usageSection(machine.info),
  {
    id: 'deviceSetting',
    label: 'device.setting.setting',
    formData: [
      slider(machine, 'fillLight', 'device.setting.fill_light_brightness', { min: 0, max: 100, suffix: '%' }),
      slider(machine, 'purifierTimeout', 'device.setting.purifier_timeout', { min: 5, max: 120, suffix: 's' }),
      {
        ...switchRow('beepEnable', 'device.setting.beeper_enable', machine.info.beepEnable, (beepEnable) =>
          writeConfig(machine, { beepEnable }, ANY_TIME),
        ),
        tips: { content: 'device.setting.beeper_enable_tip' },
      },
      groupRow('camera', 'device.nl1.camera_calibration', [resetButton(machine, 'camera')]),
      groupRow('blade', 'device.setting.cut_press_title', [
        wizardButton(machine, 'cutPressureCorrect', BladeWizard),
        resetButton(machine, 'blade'),
      ]),
      {
        ...groupRow('backlash', 'device.setting.backlash_title', [
          wizardButton(machine, 'backlashTest', BacklashWizard),
        ]),
        hidden: !isPad(),
      },
      exportRow(machine, exportProgram),
      logRow(machine),
    ],
  },
  offlineJobs(machine),
]
