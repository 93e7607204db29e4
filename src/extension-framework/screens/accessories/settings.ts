import { isPad, translate, type SettingItem } from '@/kit'
import { jobFanGear } from '../../accessories/job-lines'
import {
  AUTOMATIC_GEAR,
  FILTERS,
  isWorn,
  linkedAccessories,
  nameOf,
  PICTURES,
  type Fan,
  type Purifier,
} from '../../accessories/records'
import { warnOfFilters } from '../../accessories/purifier-reports'
import { connected } from '../../checks/checks'
import { isFraming, isWorking, type Machine } from '../../machine/machine'
import { changeSetting, writeConfig } from '../device/change'
import { forgetAccessory, joinNames } from './help'

const GEARS = ['device.common.off', '1', '2', '3', '4'].map((label, value) => ({ label, value }))
const PURIFIER_GEARS = [...GEARS, { label: 'device.plugin.autoControl', value: AUTOMATIC_GEAR }]
const LONGEST = 600

/** The checks of accessories, which can be set while a job runs, too. */
const checks = [connected]

/** Has an accessory take over a setting, and shows it then. */
async function setAccessory<Kind extends 'fan' | 'purifier'>(
  machine: Machine,
  kind: Kind,
  fields: Partial<Kind extends 'fan' ? Fan : Purifier>,
  send: () => unknown,
): Promise<boolean> {
  const isDone = await changeSetting(machine, Object.keys(fields).join(), send, checks)
  if (isDone) machine.driver?.accessories?.merge(kind, fields)
  return isDone
}

const about = (machine: Machine, accessory: Fan | Purifier): SettingItem[] => [
  {
    id: `${accessory.kind}Info`,
    type: 'partInfo',
    value: {
      connectedStatus: 'success',
      cover: PICTURES[accessory.kind],
      partName: translate(...nameOf(accessory)),
    },
    attrs: { deletePart: () => forgetAccessory(machine, accessory) },
  },
  {
    id: `${accessory.kind}SnCode`,
    type: 'text',
    label: 'device.setting.serial_num',
    value: accessory.serialNumber,
  },
  {
    id: `${accessory.kind}Version`,
    type: 'text',
    label: 'device.setting.firmware_version',
    value: accessory.version,
  },
]

/** How long they go on after a job; the machine knows one time for both. */
const duration = (
  machine: Machine,
  { id, label, tip, initial, counted }: Record<'id' | 'label' | 'tip' | 'counted', string> & { initial: number },
): SettingItem => ({
  id,
  label,
  type: isPad() ? 'number' : 'sliderTips',
  tips: { content: tip },
  value: machine.info.purifierTimeout ?? initial,
  attrs: {
    min: 1,
    max: LONGEST,
    step: 1,
    fractionDigits: 0,
    suffix: 's',
    async onUpdateValue(seconds: number) {
      if (await writeConfig(machine, { purifierTimeout: seconds }, { key: 'setPurifierTimeout', checks }))
        machine.host.track('inputEdit', { name: counted, number: seconds })
    },
  },
})

function fanSettings(machine: Machine, fan: Fan): SettingItem[] {
  const { host } = machine
  const commands = () => machine.driver!.accessories!
  const count = (name: string, more: object) => host.track('switch', { name, ...more })
  /** A job that runs has told its gear already. */
  const tellJobGear = (quiet = fan.isQuiet) =>
    (isWorking(machine) || isFraming(machine)) &&
    commands().automateFan(jobFanGear({ ...machine.info, fan: { ...fan, isQuiet: quiet } }))

  async function automate(isAutomatic: boolean) {
    const { gear = 0 } = fan
    const send = async () => {
      if (!isAutomatic) return commands().setFanGear(gear)
      await commands().automateFan()
      await tellJobGear()
    }
    if (await setAccessory(machine, 'fan', isAutomatic ? { isAutomatic } : { isAutomatic, gear }, send))
      count('modeSelection', { type: isAutomatic ? 'on' : 'off' })
  }
  async function quieten(isQuiet: boolean) {
    if (await setAccessory(machine, 'fan', { isQuiet }, () => tellJobGear(isQuiet)))
      count('modeSelection', { type: isQuiet ? 'on' : 'off' })
  }
  async function changeGear(gear: number) {
    if (await setAccessory(machine, 'fan', { gear }, () => commands().setFanGear(gear)))
      count('windSpeedGear', { x: gear })
  }

  const modes = { content: { text: joinNames(['autoControlModes', 'autoControlMode1', 'autoControlMode2']) } }
  const work: SettingItem = fan.isAutomatic
    ? {
        id: 'fanWorkMode',
        type: isPad() ? 'selectGroup' : 'picker',
        label: 'device.plugin.workMode',
        value: !!fan.isQuiet,
        tips: modes,
        attrs: {
          options: [
            { value: false, label: 'device.plugin.normalMode' },
            { value: true, label: 'device.plugin.silentMode' },
          ],
          onUpdateValue: quieten,
        },
      }
    : {
        id: 'fanGear',
        type: isPad() ? 'gearSlider' : 'picker',
        label: 'device.plugin.fanSpeedAdjustment',
        value: fan.gear ?? 0,
        attrs: { options: named(GEARS), onUpdateValue: changeGear },
      }
  return [
    ...about(machine, fan),
    {
      id: 'fanControl',
      type: isPad() ? 'radioGroup' : 'picker',
      label: 'device.plugin.control_method',
      value: !!fan.isAutomatic,
      tips: modes,
      attrs: {
        options: [
          { value: true, label: 'device.plugin.autoControl' },
          { value: false, label: 'device.plugin.manualControl' },
        ],
        onUpdateValue: automate,
      },
    },
    work,
    {
      ...duration(machine, {
        id: 'smokeExhaustTime',
        label: 'device.plugin.smokeDuration',
        counted: 'smokEextra',
        initial: 10,
        tip: 'device.plugin.autoSmokeDurationSetting',
      }),
      hidden: fan.isAutomatic === false,
    },
    {
      id: 'beepSwitch',
      type: 'switch',
      label: 'device.hw2.buzzer',
      value: !!fan.hasBuzzer,
      attrs: {
        onUpdateValue: (hasBuzzer: boolean) =>
          setAccessory(machine, 'fan', { hasBuzzer }, () => commands().setFanBuzzer(hasBuzzer)),
      },
    },
  ]
}

/** Sliders write their names as they are. */
const named = (gears: readonly { label: string; value: number }[]) =>
  gears.map(({ label, value }) => ({ value, label: translate(label) }))

/** Whether the filters are shown one by one. */
export interface Fold {
  readonly isOpen: boolean
  toggle(): void
}

function purifierSettings(machine: Machine, { gear = 0, lives = [], ...rest }: Purifier, fold: Fold): SettingItem[] {
  const { host } = machine
  async function changeGear(next: number) {
    const send = () => machine.driver!.accessories!.setPurifierGear(next)
    if (await setAccessory(machine, 'purifier', { gear: next }, send)) host.track('engraveNumber', { x: next })
  }
  const guide = host.site('/pages/accessories/purifier-levels')
  const worn = FILTERS.filter((_, index) => isWorn(lives[index]))
  function warn() {
    host.track('hover', { name: 'cartridgeLife' })
    void warnOfFilters(machine, worn)
  }
  return [
    ...about(machine, rest),
    {
      id: 'purifierGear',
      type: isPad() ? 'gearSlider' : 'picker',
      label: 'device.plugin.purifierMode',
      value: gear,
      tips: {
        content: {
          text: 'device.plugin.increaseMode',
          button: guide ? { label: 'device.common.learn_more', href: guide } : undefined,
        },
      },
      attrs: { options: named(PURIFIER_GEARS), onUpdateValue: changeGear },
    },
    {
      ...duration(machine, {
        id: 'purifierSmokeExhaustTime',
        label: 'device.plugin.purificationDuration',
        initial: 30,
        tip: 'device.plugin.purifierSmokeDuration',
        counted: 'durationPurification',
      }),
      hidden: gear !== AUTOMATIC_GEAR,
    },
    {
      id: 'cartridgeLife',
      type: 'text',
      label: 'device.plugin.filterLife',
      arrow: fold.isOpen ? 'up' : 'down',
      onClick: fold.toggle,
      labelSuffix: worn.length ? { iconName: 'warning', iconClick: warn } : undefined,
    },
    ...FILTERS.map((label, index) => ({
      id: label,
      type: 'cartridgeLife',
      label,
      value: Math.max(0, lives[index] ?? 0),
      className: 'accessory-filter',
      hidden: !fold.isOpen,
    })),
  ]
}

/** The accessories that are linked to a machine, a card for each. */
export const accessorySettings = (machine: Machine, fold: Fold): SettingItem[] =>
  linkedAccessories(machine.info).flatMap((accessory) => {
    const items =
      accessory.kind === 'fan' ? fanSettings(machine, accessory) : purifierSettings(machine, accessory, fold)
    return items.map((item) => ({ ...item, group: accessory.kind }))
  })
