/*
 * Gives the model of the HW2 series this machine's ids and version.
 */
import { hw2 } from '../hw2-series/model'
import { version } from './ext.json'

export const model = hw2({
  id: 'HW2',
  version,
  productID: 'PWX2',
  extContentId: 'lmr-hw2-ext',
  firmwareContentId: 'lmr-hw2-firmware',
})
