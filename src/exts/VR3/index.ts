import { vr3 } from '../vr3-series'
import { version } from './ext.json'

export const model = vr3({
  id: 'VR3',
  label: 'VR3',
  version,
  productID: 'QX402',
  extContentId: 'lmr-vr3-ext',
  firmwareContentId: 'lmr-vr3-firmware',
  testCard: { frame: 162, textSpeed: 150 },
})
