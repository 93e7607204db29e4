import { translate, type SettingItem } from '@/kit'
import type { Machine } from '../../machine/machine'
import type { SettingEntry } from './entries'
import { exportLog } from './export-log'

/** What settings are made of. Labels are message keys. */

export const textRow = (id: string, value: unknown, label?: string): SettingItem => ({ id, type: 'text', value, label })

export const groupRow = (id: string, label: string, children: SettingItem[]): SettingItem => ({
  id,
  label,
  type: 'group',
  children,
})

export const buttonRow = (
  id: string,
  label: string,
  attrs: SettingItem<'button'>['attrs'],
  hidden = false,
): SettingItem => ({
  id,
  type: 'button',
  label,
  attrs,
  hidden,
})

/** Leads to a page of the maker; hidden without one. */
export const linkRow = (id: string, label: string, href?: string): SettingItem => ({
  id,
  label,
  type: 'text',
  arrow: true,
  href,
  hidden: !href,
})

export const switchRow = (
  id: string,
  label: string,
  value: unknown,
  onUpdateValue: (isOn: boolean) => unknown,
): SettingItem => ({ id, label, type: 'switch', value: !!value, attrs: { onUpdateValue } })

/** A whole number between two ends. */
export const sliderRow = (
  id: string,
  label: string,
  value: unknown,
  range: { readonly min: number; readonly max: number; readonly suffix: string },
  onUpdateValue: (value: number) => unknown,
): SettingItem => ({
  id,
  label,
  value,
  type: 'sliderTips',
  attrs: { ...range, step: 1, fractionDigits: 0, onUpdateValue },
})

/** Hands out the program of the open page. */
export const exportRow = ({ app }: Machine, onClick: () => unknown): SettingItem => ({
  ...groupRow('exportGcodeGroup', 'device.setting.export_gcode', [
    buttonRow('exportGcode', 'device.common.export', { onClick: () => onClick() }),
  ]),
  // Without a canvas there is no job.
  hidden: !app.editor.pageId,
})

/** Hands out what the machine has noted of its work. */
export const logRow = (machine: Machine, type = 'gz'): SettingItem => ({
  ...groupRow('workLogsGroup', 'device.setting.work_log', [
    buttonRow('workLogs', 'device.common.export', {
      onClick: () => exportLog(machine, `lmr_${machine.model.id.toLowerCase()}_log.${type}`),
    }),
  ]),
  hidden: !machine.driver?.readLog,
})

/** How much the machine has worked. */
export function usageSection(info: Partial<Record<'workTime' | 'workTimes' | 'standByTime', number>>): SettingEntry {
  const row = (id: string, label: string, unit: string, value = 0) => textRow(id, `${value} ${translate(unit)}`, label)
  return {
    id: 'workInfo',
    label: 'device.setting.work_info',
    formData: [
      row('workTime', 'device.setting.working_time', 'device.setting.hour', info.workTime),
      row('workTimes', 'device.setting.operating_times', 'device.setting.time', info.workTimes),
      row('standbyTime', 'device.setting.standby_time', 'device.setting.hour', info.standByTime),
    ],
  }
}
