/*
 * Builds the group of working settings that these machines add to the common rows: positioning,
 * the offset of the cross, the safety functions and the export. The device settings are created
 * once, and the function handed back turns them and machine.info into new rows at each call.
 * Changes go from a row's handler through the device settings to the machine, and come back as new
 * values in machine.info.
 */
import { exportRow, groupRow, isWorking, LOCATE_MODE, switchRow } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { isNewer, type Tk } from '../info'
import { useDeviceSettings } from './use-device-settings'

const LOCATE_MODES = [
  { value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_cross' },
  { value: LOCATE_MODE.LOW_LIGHT, label: 'device.setting.laser_spot' },
]
const RED_DOT = [{ value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_dot' }]
const FLAME_LEVELS = [
  { value: 1, label: 'device.hw2.flame_sensitivity_hight' },
  { value: 2, label: 'device.hw2.flame_sensitivity_low' },
  { value: 3, label: 'device.common.off' },
]
/** Largest offset of the cross (mm). A machine that reports more must not lose it to the first touch. */
const LARGEST_OFFSET = 5

/** The rows that these machines have besides the common ones. */
export function tkSettings(machine: Tk, exportProgram: () => unknown) {
  // Has to stay outside the returned function: it starts a watcher and keeps the timer of the
  // offsets. Created anew at each building, it would forget a change that still waits to be sent.
  // The caller needs an active effect scope here, so that both end with it.
  const settings = useDeviceSettings(machine)
  return () => [
    { id: 'workParam', label: 'device.setting.work_param', formData: workSettings(machine, settings, exportProgram) },
  ]
}

function workSettings(
  machine: Tk,
  { offset, hasRedDot, changeLocateMode, changeOffset, changeSafety }: ReturnType<typeof useDeviceSettings>,
  exportProgram: () => unknown,
): SettingItem[] {
  const { info } = machine
  // The slider shows the user's own value, while its range follows the reported one: 6.2 reported
  // gives -5 to 6.2, and nothing reported counts as 0 and gives -5 to 5. In the light spot mode
  // the cross is not in use, so the slider is locked.
  const offsetOf = (axis: 'x' | 'y', reported = 0): SettingItem => ({
    id: `redCrossOffset${axis.toUpperCase()}`,
    type: 'sliderTips',
    value: offset[axis],
    disabled: info.gMode === LOCATE_MODE.LOW_LIGHT,
    attrs: {
      prefix: axis.toUpperCase(),
      suffix: 'mm',
      step: 0.1,
      fractionDigits: 1,
      min: Math.min(-LARGEST_OFFSET, reported),
      max: Math.max(LARGEST_OFFSET, reported),
      onUpdateValue: (value: number) => changeOffset(axis, value),
    },
  })
  // The id also names the field in machine.info and the entry that changeSafety looks up. The
  // switch's boolean is sent as 1 or 0.
  const onOff = (id: 'moveStop' | 'limitSwitch', label: string) =>
    switchRow(id, label, info[id], (isOn) => changeSafety(id, Number(isOn)))
  const safety: SettingItem[] = [
    {
      id: 'flameAlarmSensitivity',
      type: 'picker',
      label: 'device.hw2.flame_sensitivity',
      value: info.flameAlarmSensitivity,
      attrs: { options: FLAME_LEVELS, onUpdateValue: (level: number) => changeSafety('flameAlarmSensitivity', level) },
    },
    onOff('moveStop', 'device.setting.stop_move'),
    onOff('limitSwitch', 'device.setting.limit_switch'),
  ]
  // Locating is locked while the machine works. The safety rows appear only on the newer machines.
  return [
    {
      id: 'gMode',
      type: 'picker',
      label: 'device.setting.position_mode',
      value: hasRedDot.value ? LOCATE_MODE.RED_CROSS : info.gMode,
      attrs: {
        options: hasRedDot.value ? RED_DOT : LOCATE_MODES,
        disabled: isWorking(machine),
        onUpdateValue: changeLocateMode,
      },
    },
    {
      ...groupRow('redCrossOffset', 'device.setting.red_cross_offset', [
        offsetOf('x', info.redCrossOffsetX),
        offsetOf('y', info.redCrossOffsetY),
      ]),
      hidden: hasRedDot.value,
    },
    ...(isNewer(machine) ? safety : []),
    exportRow(machine, exportProgram),
  ]
}
