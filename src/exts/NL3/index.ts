/*
 * Describes the NL3 to the framework in a single object: its modes, forms, checks, screens, job
 * and reactions to events. Most of it is taken over from the neighbouring modules; what is written
 * out here are small tables by mode and thin functions that fit those modules to the shape of
 * `Model`. The functions under `on` receive the machine, and do their driver work only when it has
 * a driver.
 */
import { BED_SIZE, PROCESSING_MODE as MODE } from '@lathmere/common'
import { machinePictures, SUPPORT_PAGES, type FrameLimits, type Model } from '@lathmere/framework'
import { areaOf } from './areas'
import { marks } from './canvas-marks'
import { ELEMENTS, FORMS, MODES, SPEEDS, TYPES, valuesForLaser, type Nl3Form } from './catalogues'
import { CHECKS, MEASURED, POINT_CHECKS, startTip, whyResting } from './checks'
import { connect } from './driver'
import { version } from './ext.json'
import { HEAD_REACTIONS } from './head-guard'
import { FIRMWARE_ID, HTTP } from './http-api'
import { NL3_INFO, type Nl3Driver, type Nl3Info } from './info'
import { JOB } from './job/job'
import { lastWatts, noticeLaser } from './laser-change'
import { look, traits } from './look'
import { replaceLostPens } from './pens/lost-pens'
import { finishedTips, SCREENS, steps } from './screens'
import { elementFields } from './screens/element-fields'
import { measureForCard } from './screens/measuring/measuring'
import { modeFields } from './screens/mode-fields'
import { MODE_TIPS } from './screens/mode-tips'
import { headText, settings } from './screens/settings'

/** Limits for frames: power (%) and speed (mm/s). */
const FRAMING: FrameLimits = {
  power: { min: 1, max: 10, default: 3 },
  speed: { min: 1, max: 200, default: 100 },
}

/** Elements with which the heads of a mode can do nothing. */
const DRAWN = ['PATH', 'RECT', 'CIRCLE', 'LINE', 'POLYGON', 'PEN', 'TEXT']
/**
 * A mode without an entry leaves out nothing.
 */
const LEFT_OUT: Readonly<Record<string, readonly string[] | undefined>> = {
  [MODE.INK_PRINT]: DRAWN,
  [MODE.KNIFE_COMBINE]: ['BITMAP'],
  [MODE.PRESS_PRINT]: ['BITMAP'],
  [MODE.BRUSH_PAINTING]: ['BITMAP'],
}

/** The modes in which something else than the material's surface lies under the camera. */
const COVERED: readonly string[] = [MODE.LASER_CYLINDER, MODE.SCREEN_PRINT]

/** An enclosed machine whose carriage holds a laser, and in its place or beside it other tools. */
export const model: Model<Nl3Info, Nl3Driver> = {
  id: 'NL3',
  version,
  traits,
  productID: 'YP209',
  extContentId: 'lmr-nl3-ext',
  firmwareContentId: FIRMWARE_ID,
  firmware: { isSplit: true },
  // A getter, so that the watts are looked up at each reading and not once when the module loads.
  get info() {
    return { ...NL3_INFO, power: lastWatts() }
  },
  get defaultPower() {
    return lastWatts()
  },
  worksWithoutLaser: true,
  pictures: machinePictures(look),
  headText,
  helpPages: SUPPORT_PAGES,
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.SCREEN_PRINT, MODE.FREE_COMBINATION],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: modeFields,
  /** The form has the fitted heads and the user's pens besides. */
  elementFields: (mode) => elementFields(mode, [], { own: [], manage() {} }),
  ownValues: valuesForLaser,
  measureForCard,
  modeTips: MODE_TIPS,
  screens: SCREENS,
  jobScreen: { steps, startTip, finishedTips, restReason: whyResting },
  settings,
  phoneCamera: {
    modes: MODES.map(({ value }) => value).filter((mode) => !COVERED.includes(mode)),
    help: '/doc/nl3/shooting-background-tips',
    tip: 'editor.sticker.tip_lx2',
    distance: ({ focalLen }: Nl3Form) => focalLen,
    corners: '0,395;4640,395;0,2635;4640,2635',
  },
  framing: () => FRAMING,
  on: {
    ...HEAD_REACTIONS,
    // Stands after the spread and so replaces the reaction of the same name in HEAD_REACTIONS,
    // which therefore has to be called here by hand; without that call the head's own reaction
    // would be lost. The three run side by side, and one that fails makes the whole reaction fail.
    async connected(machine) {
      const { driver, app } = machine
      await Promise.all([
        driver?.accessories?.refresh(),
        driver?.countHeads().then((addDeviceInfo) => app.track('addDeviceInfo', { addDeviceInfo })),
        HEAD_REACTIONS.connected!(machine),
      ])
    },
    // Replaces the spread reaction in the same way, and calls it too. Without a driver the second
    // entry is just a falsy value, which `Promise.all` lets pass.
    async pageChanged(machine, page, before) {
      await Promise.all([HEAD_REACTIONS.pageChanged!(machine, page, before), machine.driver && noticeLaser(machine)])
    },
  },
  // KNIFE_COMBINE gives `{ excludeTypes: ['BITMAP'] }`; a mode that is not in the table gives an
  // empty object.
  drawing: (mode) => (LEFT_OUT[mode] ? { excludeTypes: LEFT_OUT[mode] } : {}),
  /** Nothing can be marked on a cylinder, which turns. */
  marking: {
    modes: MODES.map(({ value }) => value).filter((mode) => mode !== MODE.LASER_CYLINDER),
    checks: POINT_CHECKS,
  },
  readProject: replaceLostPens,
  entry: MEASURED,
  checks: CHECKS,
  job: JOB,
  bed: BED_SIZE,
  // The reach depends on the page's mode and tools, not on the machine's info.
  area: (_info, page) => areaOf(page),
  marks,
  // Needs only a link and no driver. `about` merges the answers to two requests, and drops one
  // that carries an error code.
  identify: (link) => link.calls(HTTP).about(),
  connect,
}
