/*
 * Gathers what the framework needs to know of the HW1 into one `model`: flatbed defaults, the
 * catalogues, checks and job rules of the neighbouring modules, and a few short functions of its
 * own. `areaOf` serves both `area` and `marks`, so the axis on a cylinder page is drawn within the
 * same area that the page is given. `LASER_WATTS` goes into the initial info and again into the
 * answer of `identify`, so the power is the same before and after the machine has been asked.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  AXIS_SIGNS,
  centralAxis,
  followBed,
  machinePictures,
  measureMaterial,
  outdateBedPhoto,
  renewBedPhoto,
  type Model,
} from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { COMMON_ALARMS, COOLED_ALARMS } from '../flatbed/alarms'
import { connect } from '../flatbed/driver'
import { HTTP } from '../flatbed/http-api'
import { FLATBED_INFO, type FlatbedDriver, type FlatbedInfo } from '../flatbed/info'
import { isAtRest, whyResting } from '../flatbed/status'
import { FLATBED_TRAITS } from '../flatbed/traits'
import { areaOf, BED } from './areas'
import { CAMERA, MEASUREMENT, THICKEST_MATERIAL } from './camera'
import { ELEMENTS, FORMS, MODES, SPEEDS, TYPES } from './catalogues'
import { CHECKS, MEASURED } from './checks'
import { version } from './ext.json'
import { importProgram } from './import-gcode'
import { JOB } from './job'
import { look } from './look'
import { modeFields } from './screens/mode-fields'
import { settings } from './settings'

/** Watts of its laser. */
const LASER_WATTS = 40

/** An enclosed cutter whose user sees on the camera's picture where a job will lie. */
export const model: Model<FlatbedInfo, FlatbedDriver> = {
  id: 'HW1',
  version,
  traits: FLATBED_TRAITS,
  productID: 'HVX1',
  extContentId: 'lmr-hw1-ext',
  info: { ...FLATBED_INFO, power: LASER_WATTS },
  pictures: machinePictures(look),
  helpPages: {
    faqUrl: '/doc/hw1/lower-machine-error',
    guide: '/doc/cendral/book',
    measureFaq: '/community/device/auto-measure-failed',
    importTips: '/doc/hw1/lightburn',
  },
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: modeFields,
  maxThickness: THICKEST_MATERIAL,
  camera: CAMERA,
  // A failed measurement answers undefined as a whole, not an object with an empty thickness.
  async measureForCard(machine, place) {
    const thickness = await measureMaterial(machine, MEASUREMENT, place)
    return thickness === undefined ? undefined : { thickness }
  },
  on: { chosen: renewBedPhoto, pageChanged: followBed },
  screens: { ProcessingModeForm: defineAsyncComponent(() => import('./screens/ProcessingModeForm.vue')) },
  settings,
  jobScreen: { restReason: whyResting },

  entry: MEASURED,
  checks: CHECKS,
  job: JOB,
  importProgram,
  bed: BED,
  area: (_info, page) => areaOf(page),
  marks(_info, page) {
    if (page.mode !== MODE.LASER_CYLINDER) return []
    const { width, height } = areaOf(page)
    const signs = [{ ...AXIS_SIGNS.sideways, along: height, gap: 18 }]
    return [centralAxis(page, { start: width / 2, range: { min: 0, max: width }, shade: 0.5, signs })]
  },
  // `about` is spread after the default name, so a name that the machine reports wins. `power`
  // comes last and stays 40 whatever the machine says.
  async identify(link) {
    const about = await link.calls(HTTP).about()
    return { name: 'Quorvel HW1', ...about, power: LASER_WATTS }
  },
  // The flatbed driver does the work; the options hold what this machine sets for itself. Its
  // alarms are the common ones and those of cooled machines together, and a closed lid outdates
  // the bed photo.
  connect: (machine, link) =>
    connect(machine, link, {
      alarms: [...COMMON_ALARMS, ...COOLED_ALARMS],
      isFree: isAtRest,
      endsJobsSilently: true,
      lidClosed: outdateBedPhoto,
    }),
}
