import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { machinePictures, SUPPORT_PAGES, tellMeasured, type Model } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { areaOf, BED } from './areas'
import { CAMERA } from './camera'
import { ELEMENTS, FLAT_MODES, FORMS, MODES, SPEEDS, TYPES } from './catalogues'
import { CHECKS, MEASURED } from './checks'
import { DEFAULT_LASER_WATTS } from './config'
import { connect } from './driver'
import { elementFields } from './element-fields'
import { HIGHEST_FOCUS } from './focus'
import { HTTP } from './http-api'
import { HW2_INFO, type Hw2Driver, type Hw2Info } from './info'
import { hw2Job } from './job'
import { JOB_PAGE } from './job-page'
import { marks } from './marks'
import { measureQuickly } from './measuring'
import { REACTIONS } from './reactions'
import { modeFields } from './screens/mode-fields'
import { settings } from './screens/settings'
import { SURFACE } from './surface'
import { HW2_TRAITS, hw2Look } from './traits'
import { HW2_WORDING, type Wording } from './wordings'

/** Options of one machine within the family. */
interface Hw2Options extends Partial<Model<Hw2Info, Hw2Driver>> {
  readonly id: string
  /** The package's version. */
  readonly version: string
  readonly wording?: Wording
}

/** An enclosed cutter with a camera over its bed and one on its head. */
export const hw2 = ({ wording = HW2_WORDING, ...own }: Hw2Options): Model<Hw2Info, Hw2Driver> => ({
  traits: HW2_TRAITS,
  info: HW2_INFO,
  firmware: { isSplit: true },
  pictures: machinePictures(hw2Look(own.id)),
  // Its laser can't be changed.
  helpPages: {
    ...SUPPORT_PAGES,
    laserFaq: '',
    guide: '/doc/hw2/book',
    measureFaq: '/community/device/auto-measure-failed',
    curveHelp: '/doc/hw2/curve-measure',
    gauge: 'gauge-calibration',
  },
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.FREE_PLANE],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: (_form, info) => modeFields(info),
  elementFields,
  modeTips: {
    [MODE.LASER_CYLINDER]: { text: 'device.hw2.cylinder_alive_tip', link: '/doc/hw2/rotary-attachment-tips' },
    [MODE.LASER_CONVEYOR_FEEDER]: { text: 'device.hw2.remove_slat_tip' },
    [MODE.FREE_PLANE]: { text: 'device.hw2.remove_slat_tip' },
    [MODE.CURVE_PROCESS]: { text: 'device.measure.curve_mode_tip' },
  },
  maxThickness: HIGHEST_FOCUS,
  camera: CAMERA,
  surface: SURFACE,
  batchFill: {
    modes: FLAT_MODES,
    panel: defineAsyncComponent(() => import('./batch-fill/screens/BatchFillPanel.vue')),
  },
  async measureForCard(machine) {
    const measured = await tellMeasured(machine, () => measureQuickly(machine, { mode: MODE.LASER_PLANE }))
    return measured && { thickness: measured.value }
  },
  screens: { ProcessingModeForm: defineAsyncComponent(() => import('./screens/ProcessingModeForm.vue')) },
  settings,
  jobScreen: { ...JOB_PAGE, finishedTips: () => ['device.hw2.clean_baseplate'] },
  on: REACTIONS,

  entry: MEASURED,
  checks: CHECKS,
  job: hw2Job(wording),
  bed: BED,
  area: (_info, page) => areaOf(page),
  marks,
  async identify(link) {
    const about = await link.calls(HTTP).about()
    return { ...about, power: about.power || DEFAULT_LASER_WATTS }
  },
  connect,
  ...own,
})
