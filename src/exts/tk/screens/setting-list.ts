/*
 * Describes the settings dialog of a machine as data: one group about the machine itself and one
 * about how it works. Each call reads the present state of the machine, the network facts and the
 * shared device settings, and returns new rows, so the list has to be built again to show a
 * change. The rows hold no state of their own. Their handlers pass changes to the device settings
 * or to the caller's functions, and those that ask for an idle machine go through whenIdle first.
 */
import { SAFETY_USE_NORM } from '@lathmere/common'
import { LOCATE_MODE, checkFirmware, isWorking, pageAbout, type SettingEntry } from '@lathmere/framework'
import { translate, type SettingItem } from '@lathmere/kit'
import { isNewer, type Tk } from '../info'
import type { useDeviceSettings } from './use-device-settings'
import { whenIdle } from './when-idle'

/** What the application knows of the machine's network and of its model's software. */
export interface SettingFacts {
  /**
   * Only the value OWN_HOTSPOT makes the button for joining a network appear.
   */
  hotspotMode?: number
  /** 1 unknown, 0 no network of the user's, -1 one of these. */
  hotspotConnectAndConfig?: number
  showRedDot?: boolean
  showUploadExtButton?: boolean
}

/**
 * The settings come from the caller and are not created here, because they own a timer and a
 * watcher that must outlive a single building of the list.
 */
export interface SettingListOptions {
  machine: Tk
  facts: SettingFacts
  settings: ReturnType<typeof useDeviceSettings>
  exportGcode: () => unknown
  updateExt: () => unknown
  showWifiConfig: () => unknown
}

const LOCATE_MODES = [
  { value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_cross' },
  { value: LOCATE_MODE.LOW_LIGHT, label: 'device.setting.laser_spot' },
]
/**
 * Same value as the cross under another label. With a red dot this is the only choice.
 */
const RED_DOT = [{ value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_dot' }]
const FLAME_LEVELS = [
  { value: 1, label: 'device.hw2.flame_sensitivity_hight' },
  { value: 2, label: 'device.hw2.flame_sensitivity_low' },
  { value: 3, label: 'device.common.off' },
]
/** A machine in its own network can be told to join another. */
const OWN_HOTSPOT = 2
/** Millimetres. A machine that reports more must not lose it to the first touch. */
const LARGEST_OFFSET = 5

const row = (id: string, label: string, children: SettingItem[]): SettingItem => ({
  id,
  label,
  type: 'group',
  children,
})
const text = (id: string, value: unknown): SettingItem => ({ id, type: 'text', value })
/**
 * Buttons that don't apply are hidden, not left out, so the rows keep their shape and ids whatever
 * the state of the machine.
 */
const button = (id: string, label: string, attrs: SettingItem['attrs'], hidden = false): SettingItem => ({
  ...{ id, type: 'button', label, attrs, hidden },
})
/** Leads to a page of the maker. */
const link = (id: string, label: string, href?: string): SettingItem => ({
  ...{ id, label, type: 'text', arrow: true, href },
  hidden: !href,
})

/**
 * Gives either a translation key or the address itself. The state 1 wins over the address: with 1
 * the row shows a dash even if an ip is known. With 0 it says "not configured" even if an ip is
 * known, and so it does for a missing ip or one of all zeros.
 */
function network({ hotspotConnectAndConfig }: SettingFacts, ip?: string): string {
  if (hotspotConnectAndConfig === 1) return '-'
  return !ip || ip === '0.0.0.0' || hotspotConnectAndConfig === 0 ? 'device.common.not_configured' : ip
}

function baseSettings({ machine, facts, updateExt, showWifiConfig }: SettingListOptions): SettingItem[] {
  const { host, info, model } = machine
  const pageOf = (name: string) => pageAbout(machine, name)
  const site = host.site('')
  // Both conditions are needed: a power can be reported for a head that is marked as unknown. A
  // missing power becomes NaN, which is not above 0, so it counts as no head. Then the row shows a
  // text instead of watts, and the help button appears if there is a page for it.
  const hasHead = Number(info.power) > 0 && !info.isHeadUnknown
  const lookForFirmware = () =>
    whenIdle(machine, 'checkFirmware', async () => {
      // Errors are caught here because whenIdle only logs a failure once its action has begun;
      // without this the user would hear nothing of it. A falsy answer of the check leads to the
      // message that the firmware is the latest.
      try {
        if (!(await checkFirmware(machine, true))) host.tell('device.firmware.latest_firmware', 'success')
      } catch (error) {
        host.log.warn('firmware', error)
        host.tell('setting.check_update_fail', 'error')
      }
    })
  const configWifi = () => whenIdle(machine, 'configWifi', showWifiConfig)
  return [
    { ...text('name', info.name || '-'), label: 'device.setting.name' },
    row('powerGroup', 'device.setting.model', [
      text('power', hasHead ? `${info.power} W` : translate('device.setting.unrecognized_laser_model')),
      button(
        'laserFaq',
        'device.setting.unrecognized_laser_faq',
        { text: true, href: pageOf('laserFaq') },
        hasHead || !pageOf('laserFaq'),
      ),
    ]),
    { ...text('snCode', info.snCode), label: 'device.setting.serial_num' },
    {
      ...row('deviceExtVersionGroup', 'device.setting.ext_version', [
        text('extVersion', model.version),
        button(
          'updateExtVersion',
          'device.setting.update_new_ext_version',
          { onClick: updateExt },
          !facts.showUploadExtButton,
        ),
        button(
          'checkExtVersion',
          'device.common.check_change_log',
          { text: true, href: pageOf('updateLog') },
          !pageOf('updateLog'),
        ),
      ]),
      showRedDot: facts.showRedDot,
    },
    row('firmwareVersionGroup', 'device.setting.firmware_version', [
      text('firmwareVersion', info.version),
      button('firmwareVersionButton', 'device.setting.check_firmware', { onClick: lookForFirmware }, !machine.driver),
    ]),
    row('wifiConfigGroup', 'device.connect.wifi_config', [
      text('network', translate(network(facts, info.ip))),
      button(
        'wifiConfig',
        'device.connect.wifi_config_button_label',
        { onClick: configWifi },
        facts.hotspotMode !== OWN_HOTSPOT,
      ),
    ]),
    link('safe_use_specifications', 'setting.safe_use_specifications', site && site + SAFETY_USE_NORM),
    link('device_introduction', 'device.list.device_introduction', pageOf('guide')),
  ]
}

/**
 * Builds the rows for positioning, the safety functions and the export. Values the user drags come
 * from settings.offset; the others come straight from machine.info and change only when that does.
 */
function workSettings({ machine, settings, exportGcode }: SettingListOptions): SettingItem[] {
  const { host, info } = machine
  const { offset, hasRedDot, changeLocateMode, changeOffset, changeSafety } = settings
  // The reported offset widens the range on its own side only. With 7 reported the slider runs
  // from -5 to 7, with -6.5 from -6.5 to 5, and with 2 from -5 to 5. With a fixed range, a
  // reported 7 would be cut to 5 as soon as the slider is touched.
  const offsetOf = (axis: 'x' | 'y', reported = 0): SettingItem => ({
    ...{ id: `redCrossOffset${axis.toUpperCase()}`, type: 'sliderTips', value: offset[axis] },
    disabled: info.gMode === LOCATE_MODE.LOW_LIGHT,
    attrs: {
      ...{ prefix: axis.toUpperCase(), suffix: 'mm', step: 0.1, fractionDigits: 1 },
      min: Math.min(-LARGEST_OFFSET, reported),
      max: Math.max(LARGEST_OFFSET, reported),
      onUpdateValue: (value: number) => changeOffset(axis, value),
    },
  })
  // The id is at once the row's id, the field in machine.info and the name under which
  // changeSafety finds the command, so the three must stay equal. The machine takes numbers: on is
  // sent as 1, off as 0. A value that was not reported shows as off.
  const onOff = (id: 'moveStop' | 'limitSwitch', label: string): SettingItem => ({
    ...{ id, label, type: 'switch', value: !!info[id] },
    attrs: { onUpdateValue: (isOn: boolean) => changeSafety(id, Number(isOn)) },
  })
  const safety: SettingItem[] = [
    {
      ...{ id: 'flameAlarmSensitivity', type: 'picker', label: 'device.hw2.flame_sensitivity' },
      value: info.flameAlarmSensitivity,
      attrs: { options: FLAME_LEVELS, onUpdateValue: (level: number) => changeSafety('flameAlarmSensitivity', level) },
    },
    onOff('moveStop', 'device.setting.stop_move'),
    onOff('limitSwitch', 'device.setting.limit_switch'),
  ]
  // With a red dot the value is set to RED_CROSS whatever gMode says, because the picker then has
  // no other option to match. The offset rows are hidden in that case.
  return [
    {
      ...{ id: 'gMode', type: 'picker', label: 'device.setting.position_mode' },
      value: hasRedDot.value ? LOCATE_MODE.RED_CROSS : info.gMode,
      attrs: {
        options: hasRedDot.value ? RED_DOT : LOCATE_MODES,
        disabled: isWorking(machine),
        onUpdateValue: changeLocateMode,
      },
    },
    {
      ...row('redCrossOffset', 'device.setting.red_cross_offset', [
        offsetOf('x', info.redCrossOffsetX),
        offsetOf('y', info.redCrossOffsetY),
      ]),
      hidden: hasRedDot.value,
    },
    ...(isNewer(machine) ? safety : []),
    {
      ...row('exportGcodeGroup', 'device.setting.export_gcode', [
        button('exportGcode', 'device.common.export', { onClick: exportGcode }),
      ]),
      // Without a canvas there is no job.
      hidden: !host.editor.canvasId,
    },
  ]
}

/** All that the user sees and changes on the machine itself. */
export const settingList = (options: SettingListOptions): SettingEntry[] => [
  { id: 'base', label: 'device.setting.basic', formData: baseSettings(options) },
  { id: 'workParam', label: 'device.setting.work_param', formData: workSettings(options) },
]
