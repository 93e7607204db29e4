import { change, exportRow, isWorking, LOCATE_MODE, logRow, type SettingEntry } from '@lathmere/framework'
import type { Bz1 } from '../info'

const POINTERS = [
  { value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_cross' },
  { value: LOCATE_MODE.LOW_LIGHT, label: 'device.setting.laser_spot' },
]

/** What the user changes on the machine itself. */
export const settings = (machine: Bz1, exportProgram: () => unknown) => (): readonly SettingEntry[] => [
  {
    ...{ id: 'deviceSetting', label: 'device.setting.setting' },
    formData: [
      {
        ...{ id: 'gMode', type: 'picker', label: 'device.setting.position_mode', value: machine.info.gMode },
        attrs: {
          ...{ options: POINTERS, disabled: isWorking(machine) },
          onUpdateValue: (gMode: number) => change(machine, 'gMode', () => machine.driver!.locateBy(gMode)),
        },
      },
      exportRow(machine, exportProgram),
      logRow(machine),
    ],
  },
]
