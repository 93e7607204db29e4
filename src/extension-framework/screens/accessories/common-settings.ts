import { isPad, translate, type SettingItem } from '@/kit'
import { nameOf, PICTURES, type Fan, type Purifier } from '../../accessories/records'
import { connected } from '../../checks/checks'
import type { Machine } from '../../machine/machine'
import { changeSetting, writeConfig } from '../device/change'
import { textRow } from '../device/rows'
import { forgetAccessory } from './help'

export const GEARS = ['device.common.off', '1', '2', '3', '4'].map((label, value) => ({ label, value }))
/** Longest time for which accessories go on after a job (s). */
const LONGEST_AFTER_RUN_SECONDS = 600

/** The checks of accessories, which can be set while a job runs, too. */
const checks = [connected]

/** Has an accessory take over a setting, and shows it then. */
export async function setAccessory<Kind extends 'fan' | 'purifier'>(
  machine: Machine,
  kind: Kind,
  fields: Partial<Kind extends 'fan' ? Fan : Purifier>,
  send: () => unknown,
): Promise<boolean> {
  const isDone = await changeSetting(machine, Object.keys(fields).join(), send, checks)
  if (isDone) machine.driver?.accessories?.merge(kind, fields)
  return isDone
}

/** An accessory's picture with its name, and what it tells of itself. */
export const aboutRows = (machine: Machine, accessory: Fan | Purifier): SettingItem[] => [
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
  textRow(`${accessory.kind}SnCode`, accessory.serialNumber, 'device.setting.serial_num'),
  textRow(`${accessory.kind}Version`, accessory.version, 'device.setting.firmware_version'),
]

/** How long they go on after a job; the machine knows one time for both. */
export const durationRow = (
  machine: Machine,
  { id, label, tip, initial, countedAs }: Record<'id' | 'label' | 'tip' | 'countedAs', string> & { initial: number },
): SettingItem => ({
  id,
  label,
  type: isPad() ? 'number' : 'sliderTips',
  tips: { content: tip },
  value: machine.info.purifierTimeout ?? initial,
  attrs: {
    min: 1,
    max: LONGEST_AFTER_RUN_SECONDS,
    step: 1,
    fractionDigits: 0,
    suffix: 's',
    async onUpdateValue(seconds: number) {
      if (await writeConfig(machine, { purifierTimeout: seconds }, { key: 'setPurifierTimeout', checks }))
        machine.app.track('inputEdit', { name: countedAs, number: seconds })
    },
  },
})

/** Sliders write the names of gears as they are. */
export const translateGears = (gears: readonly { label: string; value: number }[]) =>
  gears.map(({ label, value }) => ({ value, label: translate(label) }))
