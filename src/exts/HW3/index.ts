/*
 * Assembles the model of this machine. What sets it apart, such as its modes, types, checks,
 * settings and driver, goes into `hw2`, which returns a model in the manner of the series. The
 * exported model spreads that result and then replaces its forms and extends its help pages and
 * mode tips, so the spread has to stay first.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { explainBy } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { FLAT_MODES } from '../hw2-series/catalogues'
import { MEASURED } from '../hw2-series/checks'
import { JOB_PAGE } from '../hw2-series/job-page'
import { hw2 } from '../hw2-series/model'
import { HW3_WORDING } from '../hw2-series/wordings'
import { ELEMENTS, formsOf, MODES, TYPES } from './catalogues'
import { connect } from './driver'
import { version } from './ext.json'
import { HW3_INFO } from './info'
import { settings } from './settings'

const common = hw2({
  id: 'HW3',
  version,
  productID: 'RW527',
  extContentId: 'lmr-hw3-ext',
  firmwareContentId: 'lmr-hw3-firmware',
  info: HW3_INFO,
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.FREE_PLANE, MODE.HONEYCOMB_PANEL],
  types: TYPES,
  elements: ELEMENTS,
  jobScreen: JOB_PAGE,
  batchFill: {
    modes: [...FLAT_MODES, MODE.BATCH_PROCESS],
    panel: defineAsyncComponent(() => import('./screens/FillPanel.vue')),
  },
  entry: [
    {
      name: 'batch',
      // Without a page the comparison is false, and nothing is refused.
      refuses: (_machine, { page }) => page?.mode === MODE.BATCH_PROCESS,
      explain: explainBy('device.hw3.batch_start'),
    },
    ...MEASURED,
  ],
  settings,
  wording: HW3_WORDING,
  connect,
})

export const model: typeof common = {
  ...common,
  helpPages: { ...common.helpPages, faqUrl: '/doc/hw3/lower-machine-error', updateLog: '/doc/ext-HW3/notes' },
  // A getter, because formsOf asks at each call which trial modes are available; a plain value
  // would keep the answer from loading time.
  get forms() {
    return formsOf()
  },
  modeTips: {
    ...common.modeTips,
    [MODE.BATCH_PROCESS]: {
      text: 'device.hw3.please_read_instructions',
      linkText: 'device.hw3.batch_how',
      // Nothing waits for the dialog's answer, hence `void`.
      link: ({ app }) =>
        void app.ask({ title: 'device.hw3.tips', content: 'device.hw3.batch_steps', yes: 'device.hw3.confirm_2' }),
    },
    [MODE.HONEYCOMB_PANEL]: { text: 'device.hw3.honeycomb_panel_tip' },
    [MODE.SCREEN_PRINT]: { text: 'device.hw2.screen_print_alive_tip', link: '/article/1370' },
  },
}
