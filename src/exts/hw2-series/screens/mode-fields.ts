import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { CAPTURE, measuredField, STATUS_IMAGES, withHelp, type FieldsMap } from '@lathmere/framework'
import { isPad, type FormItem } from '@lathmere/kit'
import { HIGHEST_FOCUS, lowestSurface } from '../focus'
import type { Hw2Info } from '../info'
import { knownSubType } from '../kinds'

const button = (
  name: string,
  icon: string,
  title: string,
  isBusy: boolean,
  more: Partial<FormItem<'button'>> = {},
): FormItem => ({
  name,
  widget: 'button',
  disabled: isBusy,
  widgetAttrs: { icon, title },
  ...more,
})

/** Fields of a page by mode. While the machine looks at something, nothing else can be looked at. */
export function modeFields({ snCode }: Hw2Info, isBusy = false): FieldsMap {
  const quick = (mode: string) =>
    button('quickMeasure', 'new-device-auto-measure', 'device.common.quick_measure', isBusy, {
      visible: isPad() || (mode !== MODE.FREE_PLANE && mode !== MODE.HONEYCOMB_PANEL),
      disabled: isBusy || (mode !== MODE.LASER_PLANE && mode !== MODE.LASER_CYLINDER),
    })
  const precise = (mode: string) =>
    button('preciseMeasure', 'new-device-measure', 'device.common.precise_measure', isBusy, {
      visible: isPad(),
      disabled: isBusy || mode === MODE.LASER_CYLINDER,
    })
  const ways = (mode: string) => [precise(mode), quick(mode)]
  const distance = (mode: string) =>
    measuredField('focalLength', 'device.common.distance', HIGHEST_FOCUS - lowestSurface(mode, snCode), ways(mode))
  const closeUp = button('closeUp', 'zoom-in', 'device.ext.take_local_pic', isBusy)
  const capture: FormItem = {
    ...CAPTURE,
    childs: [...CAPTURE.childs!.map((each): FormItem => ({ ...each, disabled: isBusy })), closeUp],
  }
  const byHand = (mode: string) =>
    withHelp(distance(mode), { text: 'device.nl2.current_laser_measure_err', image: STATUS_IMAGES.manualMeasure })
  const thickness = withHelp(
    measuredField('thickness', 'device.common.thickness', HIGHEST_FOCUS, ways(MODE.LASER_PLANE)),
    'device.hw2.hand_measure_with_hand_tips',
  )
  // Only the longer build has room for a chuck; a machine that isn't known yet may be one.
  const attachment = knownSubType(snCode) === '001' ? [] : ['rotaryAttachmentType', 'catchMode']

  const open = (mode: string, field = distance(mode)) => ['mode', 'material', field, capture]
  return {
    [MODE.LASER_PLANE]: [...open(MODE.LASER_PLANE, thickness), 'pathPlanningGroup'],
    [MODE.LASER_CYLINDER]: ['mode', ...attachment, 'material', distance(MODE.LASER_CYLINDER), capture, 'processPath'],
    [MODE.FREE_PLANE]: [...open(MODE.FREE_PLANE, byHand(MODE.FREE_PLANE)), 'pathPlanningGroup'],
    [MODE.LASER_CONVEYOR_FEEDER]: [...open(MODE.LASER_CONVEYOR_FEEDER), 'processPath'],
    [MODE.CURVE_PROCESS]: ['mode', 'material', 'processPath'],
    [MODE.LASER_CYLINDER_CURVED_SURFACE]: ['mode', 'material', 'processPath'],
    [MODE.SCREEN_PRINT]: open(MODE.SCREEN_PRINT),
    [MODE.HONEYCOMB_PANEL]: [...open(MODE.HONEYCOMB_PANEL, byHand(MODE.HONEYCOMB_PANEL)), 'pathPlanningGroup'],
    [MODE.BATCH_PROCESS]: [...open(MODE.BATCH_PROCESS), 'pathPlanningGroup'],
  }
}
