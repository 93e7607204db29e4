import { BITMAP_ENGRAVE_MODE, BITMAP_MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { FieldsMap } from '@lathmere/framework'
import type { FormItem, FormValues } from '@lathmere/kit'

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING, BITMAP_ENGRAVING } = TYPE

const HEAD = ['processIgnore', 'processingType', 'materialType']

/** Grey dots have a range of powers in its place. */
const POWER: FormItem = {
  name: 'power',
  visible: ({ bitmapEngraveMode, bitmapMode }: FormValues) =>
    bitmapEngraveMode !== BITMAP_ENGRAVE_MODE.DOT || bitmapMode !== BITMAP_MODE.Grayscale,
}

const lightSource = (infrared: string, canBeInfrared: boolean): FormItem => ({
  name: 'processingLightSource',
  label: 'device.common.laser_light_mode',
  widget: 'select',
  widgetAttrs: {
    options: [
      { value: 'blue', label: 'device.common.blue_light' },
      { value: 'red', label: infrared, disabled: !canBeInfrared },
    ],
  },
})

interface LaserFields {
  /** The user chooses the light source. */
  readonly hasLightSource: boolean
  /** The infrared one, as users of the model know it. */
  readonly infrared?: string
  /** Whether it is strong enough to cut; most only mark metal. */
  readonly cutsInfrared?: boolean
  readonly dotDuration?: string | FormItem
  readonly scanMode?: string | FormItem
}

/** Fields of an element by processing type. */
export function laserFields({
  hasLightSource,
  infrared = 'device.common.red_light',
  cutsInfrared = false,
  dotDuration = 'dotDuration',
  scanMode = 'bitmapScanMode',
}: LaserFields): FieldsMap {
  const head = (canBeInfrared = true) => [...HEAD, ...(hasLightSource ? [lightSource(infrared, canBeInfrared)] : [])]
  const line = (canBeInfrared?: boolean) => [...head(canBeInfrared), POWER, 'speed', 'repeat']
  return {
    [VECTOR_ENGRAVING]: line(),
    [FILL_VECTOR_ENGRAVING]: [...line(), 'density', scanMode],
    [VECTOR_CUTTING]: line(cutsInfrared),
    [BITMAP_ENGRAVING]: [...head(), dotDuration, POWER, 'powerRange', 'dpi', 'repeat', 'bitmapMode', scanMode],
  }
}
