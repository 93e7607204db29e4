import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { followBed, machinePictures, renewBedPhoto, SUPPORT_PAGES, type Model } from '@lathmere/framework'
import { FLATBED_INFO } from '../flatbed/info'
import { whyResting } from '../flatbed/status'
import { CAMERA } from './camera'
import { ELEMENTS, FIELDS, FORMS, MODES, SPEEDS, TYPES, type Nl1Form } from './catalogues'
import { CHECKS, MEASURED } from './checks'
import { areaOf, BED, FRAMING } from './config'
import { HEAD_CLEARANCE } from './distances'
import { connect } from './driver'
import { version } from './ext.json'
import { FIRMWARE, FIRMWARE_ID } from './firmware'
import { OWN_HTTP } from './http-api'
import type { Nl1Driver, Nl1Info } from './info'
import { JOB } from './job'
import { look } from './look'
import { marks } from './marks'
import { measurePage } from './measure'
import { SCREENS } from './screens'
import { modeFields } from './screens/mode-fields'
import { settings } from './screens/settings'
import { TRAITS } from './traits'

const DRAWING: Readonly<Record<string, object | undefined>> = {
  // The blade cuts no pictures.
  [MODE.KNIFE_CUT]: { excludeTypes: ['BITMAP'] },
  // What was printed may reach beyond the area in which it is cut out.
  [MODE.PRINTER_KNIFE_CUT]: { excludeOutSide: false },
}

/** An enclosed machine with a laser, a blade beside it and a camera over its bed. */
export const model: Model<Nl1Info, Nl1Driver> = {
  id: 'NL1',
  version,
  traits: TRAITS,
  productID: 'QBT',
  extContentId: 'lmr-nl1-ext',
  firmwareContentId: FIRMWARE_ID,
  firmware: FIRMWARE,
  info: FLATBED_INFO,
  defaultPower: 5,
  pictures: machinePictures(look),
  helpPages: {
    ...SUPPORT_PAGES,
    measureFaq: 'automatic-measuring',
    pictureFaq: 'bed-pictures',
    cutPressFaq: 'blade-pressure',
    manualPlaneFaq: 'measuring-by-hand',
    manualCylinderFaq: 'measuring-cylinders-by-hand',
  },
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.PASS_THROUGH],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: (form) => modeFields(form),
  elementFields: () => FIELDS,
  screens: SCREENS,
  settings,
  jobScreen: { restReason: whyResting },
  modeTips: {
    [MODE.LASER_CYLINDER]: { text: 'device.nl1.cylinder_alive_tip', link: '/doc/nl1/rotary-attachment-tips' },
    [MODE.SCREEN_PRINT]: { text: 'device.nl1.screen_print_alive_tip', link: '/doc/nl1/custom-positioning' },
  },
  framing: () => FRAMING,
  maxThickness: ({ cushion = 0 }: Nl1Form) => HEAD_CLEARANCE - cushion,
  camera: CAMERA,
  async measureForCard(machine) {
    let measured: Nl1Form | undefined
    await measurePage(machine, { mode: MODE.LASER_PLANE, form: {} }, (name, value) => {
      // The prisms below the card are measured with it.
      measured = { [name]: value, cushion: 0 }
    })
    return measured
  },
  on: { chosen: renewBedPhoto, pageChanged: followBed },
  entry: MEASURED,
  checks: CHECKS,
  job: JOB,
  bed: BED,
  area: (_info, page) => areaOf(page),
  marks,
  drawing: (mode) => DRAWING[mode] ?? {},
  identify: async (link) => ({ name: 'Quorvel NL1', power: 0, ...(await link.calls(OWN_HTTP).about()) }),
  connect,
}
