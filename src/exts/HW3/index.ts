import { hw2 } from '../hw2-series/model'
import { HW2_INFO } from '../hw2-series/info'
import { HW3_WORDING } from '../hw2-series/wordings'
import { ELEMENTS, FORMS, MODES, TYPES } from './catalogues'
import { connect } from './driver'
import { version } from './ext.json'

export const model = hw2({
  ...{ id: 'HW3', version, productID: 'RW527', extContentId: 'lmr-hw3-ext', firmwareContentId: 'lmr-hw3-firmware' },
  info: { ...HW2_INFO, airPumpConfig: { engrave: 10, cut: 100 } },
  ...{ modes: MODES, types: TYPES, forms: FORMS, elements: ELEMENTS },
  jobPage: {},
  wording: HW3_WORDING,
  connect,
})
