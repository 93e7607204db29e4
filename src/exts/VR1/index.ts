import { vr1 } from '../vr1-series'
import { version } from './ext.json'

export const model = vr1({
  id: 'VR1',
  label: 'VR1',
  version,
  rotaryHelp: '/doc/vr1/rotary-attachment-tips',
  productID: 'PVX1',
  extContentId: 'lmr-vr1-ext',
  firmwareContentId: 'lmr-vr1-firmware',
})
