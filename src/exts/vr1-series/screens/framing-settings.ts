import { PROCESSING_MODE } from '@lathmere/common'
import {
  changeSetting,
  FRAMING_SHAPE,
  framingForm,
  framingPower,
  framingSlider,
  ifConnected,
} from '@lathmere/framework'
import type { FormItem } from '@lathmere/kit'
import { changeFrame } from '../../vr/screens/change-frame'
import { FRAMING_SPEEDS, framingWays, PLATFORM_SPEED } from '../config'
import type { Vr1 } from '../info'

const PLATFORM = 'platformSpeed'

const platform = ({ info }: Vr1): FormItem<'slider'> => {
  const slider = framingSlider(PLATFORM, 'device.common.platform_speed', 'mm/s', PLATFORM_SPEED)
  const value = info.platformSpeed ?? PLATFORM_SPEED.default
  return {
    ...slider,
    desc: 'device.laser_extend.platform_speed_tips',
    widgetAttrs: { ...slider.widgetAttrs, value },
  }
}

function fields(machine: Vr1): FormItem[] {
  const { mode } = machine.app.editor.page
  const sliders = [framingPower(machine), ...(mode === PROCESSING_MODE.LASER_EXTENDER ? [platform(machine)] : [])]
  return [
    ...sliders.map((slider) => ifConnected(machine, slider)),
    ...(framingWays(mode).length > 1 ? [FRAMING_SHAPE] : []),
  ]
}

export const framingSettings = framingForm(fields, (machine, name, value) =>
  name === PLATFORM
    ? changeSetting(machine, name, () => machine.driver!.setPlatformSpeed(value), [])
    : changeFrame(machine, { [name]: value }, FRAMING_SPEEDS),
)
