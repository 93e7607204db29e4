import { kitServices, translate, type FormItem } from '@/kit'
import { MESH_SIZE } from '../../canvas/print-frame'

const { MESH_SIZE_BIG: BIG, MESH_SIZE_SMALL: SMALL } = MESH_SIZE
const SIZES: Readonly<Record<number, { mm: string; in: string }>> = {
  [BIG]: { mm: '406.4*292.1', in: '16*11.5' },
  [SMALL]: { mm: '304.8*228.6', in: '12*9' },
}

/** Which printing screen is mounted. Where only one fits, the user just sees which. */
export function screenSize(fitting: readonly number[] = [BIG, SMALL]): FormItem {
  const unit = kitServices.unit().current
  return {
    name: 'meshSize',
    label: `${translate('device.origin_calibration.screen_size')} (${unit})`,
    widget: 'select',
    disabled: fitting.length < 2,
    widgetAttrs: {
      options: fitting.map((value) => ({ value, label: SIZES[value][unit === 'in' ? 'in' : 'mm'] })),
      defaultValue: fitting[0],
      ignoreTranslate: true,
    },
  }
}
