import { isPad, translate, type SettingItem } from '@/kit'
import { nameOf, PICTURES, type Fan, type Purifier } from '../../accessories/records'
import { connected } from '../../checks/checks'
import type { Machine } from '../../machine/machine'
import { changeSetting, writeConfig } from '../device/change'
import { forgetAccessory } from './help'

export const GEARS = ['device.common.off', '1', '2', '3', '4'].map((label, value) => ({ label, value }))
/** Longest time for which accessories go on after a job (s). */
const LONGEST = 600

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

export const about = (machine: Machine, accessory: Fan | Purifier): SettingItem[] => [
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
export const duration = (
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

/** Sliders write their names as they are. */
export const named = (gears: readonly { label: string; value: number }[]) =>
  gears.map(({ label, value }) => ({ value, label: translate(label) }))
