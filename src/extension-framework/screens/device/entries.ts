import { groupBy } from 'es-toolkit'
import { SettingSection, type SettingItem } from '@/kit'
import type { Machine } from '../../machine/machine'

/** One section of a machine's settings. */
export interface SettingEntry {
  id: string
  label: string
  labelClick?: () => void
  hidden?: boolean
  sort?: number
  /** Whether it shows also what phones have no room for elsewhere. */
  isWhole?: boolean
  formData?: SettingItem[]
}

/** Makes something of the open page for the user to keep: its program, or what the model makes of it. */
export type ExportPage = (make?: (machine: Machine, signal: AbortSignal) => Promise<unknown>) => unknown

/** Entries of the two cards in the overview of the machine. */
const BASE_CARDS = [
  ['name', 'powerGroup', 'device_introduction', 'headGroup'],
  [
    'snCode',
    'deviceExtVersionGroup',
    'firmwareVersionGroup',
    'wifiConfigGroup',
    'hotspotPassword',
    'safe_use_specifications',
    'subType',
  ],
]

const NOT_SHOWN: Record<string, string[] | undefined> = {
  workInfo: ['taskTotal', 'workLogsGroup'],
  deviceSetting: ['airPumpV2Firmware', '2wTips1', 'cutAirAssistV2', 'airPump'],
}

/** The machine's own name stands above the cards, so its row names the model. */
export const baseCards = (items: readonly SettingItem[] = [], model: string): SettingItem[][] =>
  BASE_CARDS.map((ids) =>
    items
      .filter(({ id }) => ids.includes(id))
      .map((item): SettingItem =>
        item.id === 'name' ? { ...item, label: 'mobile.device.device_model', value: model } : item,
      ),
  ).filter((card) => card.length)

const bySort = (a: { sort?: number }, b: { sort?: number }) => (a.sort ?? 0) - (b.sort ?? 0)

export const visibleEntries = (list: readonly SettingEntry[]): SettingEntry[] =>
  list.filter(({ hidden }) => !hidden).sort(bySort)

/** Machines that take accessories have a section for them; a model may have rows of its own there. */
export function withAccessories(
  list: readonly SettingEntry[],
  items?: readonly SettingItem[],
): readonly SettingEntry[] {
  if (!items) return list
  const { PART_INFO: id } = SettingSection
  const own = list.find((entry) => entry.id === id) ?? { id, label: 'device.setting.part_info' }
  return [...list.filter((entry) => entry !== own), { ...own, formData: [...(own.formData ?? []), ...items] }]
}

/** The settings of a section in the cards to which they belong. */
export function sectionCards({ id, isWhole, formData = [] }: SettingEntry): SettingItem[][] {
  const left = (!isWhole && NOT_SHOWN[id]) || []
  const pumps = id === 'deviceSetting' ? formData.filter((item) => item.id === 'airPump') : []
  // A single pump needs no row that leads to its settings.
  const ofPump = pumps.length === 1 ? (pumps[0].children ?? []) : []
  const items = [...formData.filter((item) => !left.includes(item.id)), ...ofPump].sort(bySort)
  return Object.values(groupBy(items, ({ group }) => group || 'default'))
}
