import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { hw2 } from '../hw2-series/model'
import { HW3_WORDING } from '../hw2-series/wordings'
import { ELEMENTS, formsOf, MODES, TYPES } from './catalogues'
import { connect } from './driver'
import { version } from './ext.json'
import { HW3_INFO } from './info'
import { settings } from './settings'

const common = hw2({
  ...{ id: 'HW3', version, productID: 'RW527', extContentId: 'lmr-hw3-ext', firmwareContentId: 'lmr-hw3-firmware' },
  info: HW3_INFO,
  ...{ modes: MODES, types: TYPES, elements: ELEMENTS },
  jobPage: {},
  settings,
  wording: HW3_WORDING,
  connect,
})

export const model: typeof common = {
  ...common,
  get forms() {
    return formsOf()
  },
  modeTips: {
    ...common.modeTips,
    [MODE.HONEYCOMB_PANEL]: { text: 'device.hw3.honeycomb_panel_tip' },
    [MODE.SCREEN_PRINT]: { text: 'device.hw2.screen_print_alive_tip', link: '/article/1370' },
  },
}
