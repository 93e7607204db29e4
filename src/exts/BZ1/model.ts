import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  machinePictures,
  restReason,
  SUPPORT_PAGES,
  type FrameLimits,
  type Model,
  type Reactions,
} from '@lathmere/framework'
import { isWeak } from './air'
import { areaOf, BED } from './areas'
import { ELEMENTS, FORMS, MODES, SPEEDS, TYPES, valuesForHead } from './catalogues'
import { CHECKS, distance, MARKING } from './checks'
import { callsOf } from './commands'
import { connect } from './driver'
import { version } from './ext.json'
import { FIRMWARE } from './firmware'
import { wasMoved } from './head'
import { keepPointing } from './head-moves'
import { BZ1_INFO, type Bz1, type Bz1Driver, type Bz1Info } from './info'
import { JOB_RULES } from './job'
import { look, traits } from './look'
import { marks } from './marks'
import { measureDistance } from './measure'
import { BZ1_SCREENS } from './screens'
import { elementFields } from './screens/element-fields'
import { modeFields } from './screens/mode-fields'
import { settings } from './screens/settings'
import { SURFACE } from './surface'

/** Watts of the head that is taken for granted. */
const DEFAULT_HEAD_WATTS = 10

/** Limits for frames: power, which only the weak beam needs (%), and speed (mm/s). */
const FRAMING: FrameLimits = {
  power: { min: 0, max: 1, default: 0.8 },
  speed: { min: 80, max: 300, default: 160 },
}

/** Speed of frames on material that is fed, which does not follow as fast (mm/s). */
const FED_SPEED = 100

/** Connected phones and computers up to which nobody is warned. */
const FRIENDS = 3
const on: Reactions<Bz1> = {
  async connected(machine) {
    const { driver, app } = machine
    machine.update({ canMeasure: true })
    void driver?.accessories?.refresh()
    void driver?.followHead()
    if ((await driver!.listeners()) > FRIENDS) app.showToast('device.bz1.many_device_tip')
  },
  // Somebody else may use it meanwhile.
  lost: keepPointing,
  pageChanged(machine, { mode }, before) {
    if (mode !== MODE.LASER_CONVEYOR_FEEDER || !before || before.mode === mode) return
    machine.update({ frame: { ...machine.info.frame, speed: FED_SPEED } })
  },
}

/** An open frame with changeable heads, a cross that shows the place, and a probe that measures how far it is. */
export const model: Model<Bz1Info, Bz1Driver> = {
  id: 'BZ1',
  version,
  traits,
  productID: 'BZ1',
  extContentId: 'lmr-tk5-ext',
  firmwareContentId: 'lmr-tk5-firmware',
  firmware: FIRMWARE,
  info: BZ1_INFO,
  defaultPower: DEFAULT_HEAD_WATTS,
  pictures: machinePictures(look),
  helpPages: {
    ...SUPPORT_PAGES,
    safety: '',
    baseplate: 'baseplate',
    probe: 'measuring-probe',
    temperature: 'overheating',
    laser: 'laser-control',
    flame: 'flame-alarm',
    byHand: '/doc/bz1/manual-measure',
  },
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.SCREEN_PRINT],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: (_form, info) => modeFields(info),
  ownValues: valuesForHead,
  elementFields,
  modeTips: { [MODE.SCREEN_PRINT]: { text: 'device.bz1.screen_print_tip_new', link: '/doc/bz1/screen-learn-more' } },
  framing: () => FRAMING,
  phoneCamera: {
    modes: [MODE.LASER_PLANE],
    help: '/doc/bz1/shooting-background-tips',
    stickers: { help: '/doc/bz1/stickers' },
  },
  jobScreen: {
    temperature: (info) => (isWeak(info) ? info.temperature : undefined),
    restReason: ({ coverIsClose, usbKey }) => restReason(!coverIsClose, usbKey),
    isMisplaced: ({ place, taskId, sentFrom }) =>
      // Another browser may have sent the job that waits.
      !!sentFrom && sentFrom.jobId === taskId && wasMoved(sentFrom, place),
  },
  screens: BZ1_SCREENS,
  settings,
  on,

  testCard: { measuresToFrame: true },
  async measureForCard(machine, { x, y, width, height }) {
    const focalLength = await measureDistance(machine, { x: x + width / 2, y: y + height / 2 })
    return focalLength === undefined ? undefined : { focalLength }
  },
  surface: SURFACE,
  entry: [distance],
  checks: CHECKS,
  job: JOB_RULES,
  bed: BED,
  area: (_info, { mode }) => areaOf(mode),
  marks,
  marking: MARKING,
  identify: (link) => callsOf(link).about(),
  connect,
}
