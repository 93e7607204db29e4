import { h, type FunctionalComponent } from 'vue'
import { WalkBorder } from '@/common/enums'
import { QForm, type FormItem } from '@/kit'
import type { Machine } from '../../machine/machine'
import { frameLimits, frameSettings } from '../../machine/offers'

interface Limits {
  readonly min: number
  readonly max: number
}

export const framingSlider = (name: string, label: string, unit: string, { min, max }: Limits): FormItem<'slider'> => ({
  name,
  label,
  widget: 'slider',
  hideBorder: true,
  widgetAttrs: { unit, min, max, fractionDigits: 0 },
})

/** The usual fields of framing settings, within the limits of the machine's head or others. */
export const framingSpeed = (machine: Machine, limits: Limits = frameLimits(machine).speed): FormItem =>
  framingSlider('speed', 'device.process.framing_speed', 'mm/s', limits)

export const framingPower = (machine: Machine, limits: Limits = frameLimits(machine).power): FormItem => ({
  ...framingSlider('power', 'device.process.framing_power', '%', limits),
  desc: 'device.process.framing_power_tip',
})

/** A field for which the machine has to be there. */
export const ifConnected = ({ driver }: Machine, field: FormItem): FormItem =>
  driver ? field : { ...field, disabled: true, refusal: 'device.status.please_connect_device' }

export const FRAMING_SHAPE: FormItem = {
  name: 'mode',
  label: 'device.process.framing_mode',
  widget: 'radioGroup',
  widgetAttrs: {
    options: [
      { value: WalkBorder.RECT, label: 'device.process.framing_rect' },
      { value: WalkBorder.OUTLINE, label: 'device.process.framing_outline' },
    ],
  },
}

const keepFrameSetting = (machine: Machine, name: string, value: unknown): void =>
  machine.update({ frame: { ...frameSettings(machine), [name]: value } })

/** A screen with these fields. What is changed counts from the next frame on, unless the model does more. */
export const framingForm =
  <M extends Machine>(
    fields: (machine: M) => FormItem[],
    change: (machine: M, name: string, value: any) => unknown = keepFrameSetting,
  ): FunctionalComponent<{ machine: M }> =>
  ({ machine }) =>
    h(QForm, {
      items: fields(machine),
      values: { ...frameSettings(machine) },
      handler: (name: string, value: unknown) => change(machine, name, value),
    })

/** The settings of frames in models that bring none of their own. */
export const FRAMING_SETTINGS = framingForm((machine) => [framingSpeed(machine), framingPower(machine)])
