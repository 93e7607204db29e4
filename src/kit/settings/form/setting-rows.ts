import type { Layout } from '../../base'
import type { SettingItem } from '../types'

export interface SettingRow {
  item: SettingItem
  /** The settings beside the label. */
  extras: SettingItem[]
  controls: SettingItem[]
}

/** Settings that a phone has no use for: files, workshop values, and those that have pages of their own there. */
const NOT_ON_PHONES = [
  'wifiConfigButton',
  'safe_use_specifications',
  'exportGcodeGroup',
  'workLogsGroup',
  'motionDelayLight',
  'laserOffJumpSpeed',
  'delayTimeContent',
  'lightPathTest',
  'import',
  'gcode',
  'importTips',
]

export function settingRows(items: readonly SettingItem[], layout: Layout): SettingRow[] {
  return items
    .filter(({ id, hidden }) => !hidden && !(layout === 'phone' && NOT_ON_PHONES.includes(id)))
    .map((item) => {
      if (item.type !== 'group') return { item, extras: [], controls: [item] }
      const children = item.children ?? []
      return {
        item,
        extras: [...children.filter(({ extra }) => extra), ...(item.suffix ? [item.suffix] : [])],
        controls: children.filter(({ extra, hidden }) => !extra && !hidden),
      }
    })
}

/** The name of a setting inside a group: "X" under "Red cross offset", "Gear" under "Fan". */
export function labelInGroup({ label = '', attrs = {} }: SettingItem, groupLabel = ''): string {
  const own = label === groupLabel ? '' : label
  return [own, attrs.prefix].filter((part) => typeof part === 'string' && part).join(' ')
}
