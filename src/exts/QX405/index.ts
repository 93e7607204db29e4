import type { FormItem } from '@lathmere/kit'
import { vr1 } from '../vr1-series'
import { laserFields } from '../vr/fields'
import { version } from './ext.json'
import { enclosureRow, warnAtPedal } from './enclosure'

const explained = (name: string, content: object): FormItem => ({
  name,
  labelSuffix: { widget: 'popover', widgetAttrs: { hasImage: true, content } },
})

const common = vr1({
  id: 'QX405',
  label: 'VR2',
  version,
  rotaryHelp: '/VR2/support/rotary-attachment',
  productID: 'QX405',
  extContentId: 'lmr-qx405-ext',
  firmwareContentId: 'lmr-qx405-firmware',
  ownSettings: ['gapCheckWithKey'],
  onReport: warnAtPedal,
  coverRows: (machine) => [enclosureRow(machine)],
})

const FIELDS = laserFields({
  hasLightSource: false,
  dotDuration: { ...explained('dotDuration', { text: 'device.qx405.image_dot_dot' }), isLeading: true },
  scanMode: explained('bitmapScanMode', { text: ['device.common.z_mode', 'device.common.one_way'] }),
})

/** Its user does not choose between the light sources. */
export const model: typeof common = {
  ...common,
  types: common.types.map((type) => ({ ...type, planType: ['blue'] })),
  elementFields: () => FIELDS,
}
