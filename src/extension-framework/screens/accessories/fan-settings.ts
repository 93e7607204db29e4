/*
 * Builds the rows of a linked fan and carries out what the user changes in them. Mode, gear and
 * buzzer go through `setAccessory`, which sends first and merges the new fields only after
 * success; usage is tracked after that, so a refused change leaves no trace in either. The
 * handlers hold the fan as it was when the rows were built, so the rows have to be built again
 * after a change.
 */
import { isPad, type SettingItem } from '@/kit'
import type { AccessoryCommands } from '../../accessories/commands'
import { jobFanGear } from '../../accessories/job-lines'
import type { Fan } from '../../accessories/records'
import { isFraming, isWorking, type Machine } from '../../machine/machine'
import { switchRow } from '../device/rows'
import { aboutRows, durationRow, GEARS, setAccessory, translateGears } from './common-settings'
import { joinNames } from './help'

/**
 * A function, so that the texts are translated when rows are built and not on import.
 */
const explainModes = () => ({
  content: {
    text: joinNames([
      'device.plugin.autoControlModes',
      'device.plugin.autoControlMode1',
      'device.plugin.autoControlMode2',
    ]),
  },
})

/**
 * A fan that has not told its mode is shown as manual, with the row for its gear. The time after a
 * job is hidden only for an explicit false, so such a fan keeps that row.
 */
export function fanSettings(machine: Machine, fan: Fan): SettingItem[] {
  return [
    ...aboutRows(machine, fan),
    {
      id: 'fanControl',
      type: isPad() ? 'radioGroup' : 'picker',
      label: 'device.plugin.control_method',
      value: !!fan.isAutomatic,
      tips: explainModes(),
      attrs: {
        options: [
          { value: true, label: 'device.plugin.autoControl' },
          { value: false, label: 'device.plugin.manualControl' },
        ],
        onUpdateValue: (isAutomatic: boolean) => automateFan(machine, fan, isAutomatic),
      },
    },
    fan.isAutomatic ? workModeSetting(machine, fan) : gearSetting(machine, fan),
    {
      ...durationRow(machine, {
        id: 'smokeExhaustTime',
        label: 'device.plugin.smokeDuration',
        countedAs: 'smokEextra',
        initial: 10,
        tip: 'device.plugin.autoSmokeDurationSetting',
      }),
      hidden: fan.isAutomatic === false,
    },
    switchRow('beepSwitch', 'device.hw2.buzzer', fan.hasBuzzer, (hasBuzzer) =>
      setAccessory(machine, 'fan', { hasBuzzer }, () => commandsOf(machine).setFanBuzzer(hasBuzzer)),
    ),
  ]
}

/** While the jobs decide: normal or quiet. */
const workModeSetting = (machine: Machine, fan: Fan): SettingItem => ({
  id: 'fanWorkMode',
  type: isPad() ? 'selectGroup' : 'picker',
  label: 'device.plugin.workMode',
  value: !!fan.isQuiet,
  tips: explainModes(),
  attrs: {
    options: [
      { value: false, label: 'device.plugin.normalMode' },
      { value: true, label: 'device.plugin.silentMode' },
    ],
    onUpdateValue: (isQuiet: boolean) => quietenFan(machine, fan, isQuiet),
  },
})

const gearSetting = (machine: Machine, fan: Fan): SettingItem => ({
  id: 'fanGear',
  type: isPad() ? 'gearSlider' : 'picker',
  label: 'device.plugin.fanSpeedAdjustment',
  value: fan.gear ?? 0,
  attrs: { options: translateGears(GEARS), onUpdateValue: (gear: number) => changeFanGear(machine, gear) },
})

/**
 * Meant to be called within `send`: by then the checks have passed, and a driver that is gone
 * throws where `changeSetting` catches it.
 */
const commandsOf = (machine: Machine): AccessoryCommands => machine.driver!.accessories!

const trackSwitch = ({ app }: Machine, name: string, more: object) => app.track('switch', { name, ...more })

/** Leaves the fan to the jobs, or to the user with its last gear. */
async function automateFan(machine: Machine, fan: Fan, isAutomatic: boolean): Promise<void> {
  // A fan without a known gear goes to manual control switched off, at 0.
  const { gear = 0 } = fan
  const send = async () => {
    if (!isAutomatic) return commandsOf(machine).setFanGear(gear)
    // The mode goes first and the gear of a running job second, as in "M9064 B-1" followed by
    // "M9064 B4".
    await commandsOf(machine).automateFan()
    await sendJobGear(machine, fan)
  }
  // The gear is merged only for manual control, where it has just been sent. Automatic control
  // leaves the user's last gear in the record, to be taken up again on the way back.
  if (await setAccessory(machine, 'fan', isAutomatic ? { isAutomatic } : { isAutomatic, gear }, send))
    trackSwitch(machine, 'modeSelection', { type: isAutomatic ? 'on' : 'off' })
}

async function quietenFan(machine: Machine, fan: Fan, isQuiet: boolean): Promise<void> {
  // The new mode is put into a copy of the fan, because the record changes only after sending.
  // Without a running job nothing is sent, and the mode is just kept in the record.
  if (await setAccessory(machine, 'fan', { isQuiet }, () => sendJobGear(machine, { ...fan, isQuiet })))
    trackSwitch(machine, 'modeSelection', { type: isQuiet ? 'on' : 'off' })
}

async function changeFanGear(machine: Machine, gear: number): Promise<void> {
  if (await setAccessory(machine, 'fan', { gear }, () => commandsOf(machine).setFanGear(gear)))
    trackSwitch(machine, 'windSpeedGear', { x: gear })
}

/** A job that runs has told its gear already, and does not tell it anew. */
async function sendJobGear(machine: Machine, fan: Fan): Promise<void> {
  // `machine.info` still holds the fan from before the change, so the given one replaces it for
  // the calculation. With a job gear of 4, a quiet fan gets 3.
  if (isWorking(machine) || isFraming(machine))
    await commandsOf(machine).automateFan(jobFanGear({ ...machine.info, fan }))
}
