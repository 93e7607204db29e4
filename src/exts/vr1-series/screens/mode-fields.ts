import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { FieldsMap } from '@lathmere/framework'
import { isPad, type FormItem, type NumberAttrs } from '@lathmere/kit'
import { focusRange } from '../focus'
import type { Vr1Info } from '../info'

interface FocusActions {
  focus(thickness: number): unknown
  findHome(): unknown
}

/** Fields of a page by mode. */
const fieldsWith = (thickness: (mode: string) => FormItem): FieldsMap => ({
  [MODE.LASER_PLANE]: ['mode', 'material', thickness(MODE.LASER_PLANE), 'pathPlanningGroup'],
  [MODE.LASER_CYLINDER]: ['mode', 'rotaryAttachmentType', 'catchMode', 'material', 'processPath'],
  [MODE.FREE_PLANE]: ['mode', 'material', 'pathPlanningGroup'],
  [MODE.LASER_EXTENDER]: ['mode', 'material', thickness(MODE.LASER_EXTENDER), 'processPath'],
})

const thicknessField = (mode: string, more: NumberAttrs = {}): FormItem => ({
  name: 'thickness',
  widgetAttrs: { min: 0, max: focusRange(mode).thickest, parentEle: '.q-form', ...more },
})

export const MODE_FIELDS = fieldsWith((mode) => thicknessField(mode))

/** The same for a machine whose head follows the thickness. It moves only once the machine knows where it is. */
export const modeFields = (
  { isHomed, isHoming, move }: Pick<Vr1Info, 'isHomed' | 'isHoming' | 'move'>,
  { focus, findHome }: FocusActions,
): FieldsMap =>
  fieldsWith((mode): FormItem =>
    isHomed
      ? {
          ...thicknessField(mode, { tellsAlways: true, handler: focus }),
          desc: move ? 'device.auto_focus.moving' : undefined,
        }
      : {
          name: 'initFocusBtn',
          label: 'device.common.thickness',
          widget: 'button',
          desc: isPad() ? 'device.auto_focus.init_before_auto_focus' : 'device.auto_focus.init_before_auto_focus_tip',
          widgetAttrs: { label: 'device.auto_focus.init', loading: isHoming, handler: findHome },
        },
  )
