import { PROCESSING_MODE as MODE, toFixedNumber } from '@lathmere/common'
import { machinePictures, SUPPORT_PAGES, type Area, type Job, type Model, type Page } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { VR_CHECKS, whyResting } from '../vr/checks'
import { writeElement } from '../vr/elements'
import { laserFields } from '../vr/fields'
import { withHeightAtStart } from '../vr/focus'
import { traceOutline } from '../vr/framing'
import { jobParams, turnOf } from '../vr/job-params'
import { framingPower, jumpFeed } from '../vr/light'
import { workingTypeOf } from '../vr/working-type'
import { AREAS, BED } from './areas'
import { ELEMENTS, FORMS, MODES, SPEEDS, TYPES } from './catalogues'
import { FRAMING, MOTION, OPEN_SIDES, timeConfig } from './config'
import { connect } from './driver'
import { FIRMWARE } from './firmware'
import { focusRange, inFocus } from './focus'
import { HTTP } from './http-api'
import { VR1_INFO, type Vr1, type Vr1Driver, type Vr1Info } from './info'
import { marks } from './marks'
import { REACTIONS } from './reactions'
import { VR1_SCREENS } from './screens'
import { MODE_FIELDS } from './screens/mode-fields'
import { vr1Settings } from './screens/settings'
import type { OwnRules } from './session'
import { elementHead, programHead, programTail, type ProgramAbout } from './templates'
import { VR1_TRAITS, vr1Look } from './traits'

const FIELDS = laserFields({ hasLightSource: true })

/** Options of one machine within the family. */
interface Vr1Options extends OwnRules {
  id: string
  /** Its name for users. */
  label: string
  /** The package's version. */
  version: string
  productID: string
  extContentId: string
  firmwareContentId: string
  /** Page of the help. */
  rotaryHelp: string
  /** Settings below that of the cover. */
  coverRows?(machine: Vr1): readonly SettingItem[]
}

const ATTACHMENTS: Readonly<Record<string, ProgramAbout['attachment']>> = {
  [MODE.LASER_CYLINDER]: 'rotary',
  [MODE.LASER_EXTENDER]: 'extender',
}

/** Wavelengths in nanometres, by the watts of their sources. */
const WAVELENGTHS: Readonly<Record<number, number | undefined>> = { 10: 455, 2: 1064 }
const nameOfSource = (watts: number) => [WAVELENGTHS[watts], `${watts}W`].filter(Boolean).join('-')

const area = (_info: Vr1Info, { mode }: Page): Area => AREAS[mode] ?? BED

const isFrame = ({ purpose }: Job) => purpose === 'frame'

function around(job: Job, info: Vr1Info) {
  const attachment = ATTACHMENTS[job.mode]
  const about: ProgramAbout = {
    isFrame: isFrame(job),
    jumpFeed: jumpFeed(info),
    attachment,
    left: toFixedNumber(job.box.left, 3),
    uMultiple: attachment === 'extender' ? 1 : turnOf(job, MOTION),
  }
  return { head: programHead(about), tail: programTail(about) }
}

/** An enclosed marker with a field that a beam reaches by mirrors, and axes for what is larger or round. */
export const vr1 = ({
  rotaryHelp,
  label,
  coverRows,
  ownSettings,
  onReport,
  ...options
}: Vr1Options): Model<Vr1Info, Vr1Driver> => ({
  ...options,
  name: label,
  traits: VR1_TRAITS,
  pictures: machinePictures(vr1Look(label)),
  // Its heads can't be changed, and are always known.
  helpPages: { ...SUPPORT_PAGES, laserFaq: '', irPreheat: 'infrared-preheating' },
  info: VR1_INFO,
  firmware: FIRMWARE,
  modes: MODES,
  plannedModes: [MODE.LASER_PLANE, MODE.FREE_PLANE],
  types: TYPES,
  forms: FORMS,
  elements: ELEMENTS,
  speeds: SPEEDS,
  pageFields: () => MODE_FIELDS,
  elementFields: () => FIELDS,
  screens: VR1_SCREENS,
  settings: vr1Settings(coverRows),
  headText: ({ power }) => [power].flat().slice(0, 2).map(nameOfSource).join(' / '),
  maxThickness: focusRange(MODE.LASER_PLANE).thickest,
  modeTips: { [MODE.LASER_CYLINDER]: { text: 'device.vr1.cylinder_connected_placed_tip', link: rotaryHelp } },
  testCard: { textSpeed: 150 },
  framing: () => FRAMING,
  jobScreen: { sendsWhileFraming: true, restReason: whyResting },
  on: REACTIONS,

  checks: { ...VR_CHECKS, send: [...VR_CHECKS.send, inFocus] },
  job: {
    form: withHeightAtStart,
    params: (job) => jobParams(job, area(VR1_INFO, job), MOTION, isFrame(job)),
    around,
    element: (element, params, job) => writeElement(element, params, isFrame(job), elementHead),
    framing: framingPower,
    frame: traceOutline,
    timeProfile: 4,
    timeFacts: workingTypeOf,
    timeConfig,
    openSides: OPEN_SIDES,
    countsDown: (mode) => !ATTACHMENTS[mode],
    hidesEstimate: (mode) => !!ATTACHMENTS[mode],
  },

  bed: BED,
  area,
  marks,
  identify: (link) => link.calls(HTTP).about(),
  connect: (machine, link) => connect(machine, link, { ownSettings, onReport }),
})
