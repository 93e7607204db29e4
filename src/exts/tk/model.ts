/*
 * Turns the options of one machine into its model: plain data beside callbacks that work from the
 * machine's info and the page or job they are given. The local area function supplies the size for
 * job heads, parameters and elements alike, so these agree on one work area. For a job, runs
 * decides which programs there are, while around builds the lines before and after the elements.
 * Nothing is kept between calls, so a changed head or form counts from the next call on.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  completeElement,
  LASER_POWER,
  LOCATE_MODE,
  machinePictures,
  SUPPORT_PAGES,
  type Area,
  type Job,
  type MachineLook,
  type Model,
  type Page,
  type Reactions,
  type Run,
  type Traits,
} from '@lathmere/framework'
import type { TkAreas } from './areas'
import { SPEEDS, type TkOffer } from './catalogues'
import { HTTP, CABLE } from './calls'
import { tkChecks } from './checks'
import { connect } from './driver'
import { framesByHand } from './framing'
import { areaKey, hasRedDot, isFromOrigin, TK_INFO, type Tk, type TkDriver, type TkInfo } from './info'
import { jobOffset, jobParams, sentStartPoint, startPointOf } from './job-params'
import { headPower } from './light-spot'
import { typeCommand } from './motion'
import { NEWER_SCREENS, TK_SCREENS } from './screens'
import { MODE_FIELDS } from './screens/mode-fields'
import { printArea } from './screen-print'
import { tkSettings } from './screens/settings'
import type { TkSpeech } from './session'
import { elementHead, jobHead, jobTail, travelHead } from './templates'

/** Options of one machine within the family. */
interface TkOptions extends TkSpeech {
  id: string
  /** The package's version. */
  version: string
  productID: string
  extContentId: string
  firmwareContentId: string
  traits: Traits
  look: MachineLook
  /**
   * The entries in data are searched by key; base serves where none matches and is also the bed.
   */
  areas: TkAreas
  offer: TkOffer
  /** The later machines watch for flames, can start at their origin and hold a printing screen. */
  isNewer?: boolean
  on?: Reactions<Tk>
}

/** A printing screen may be burnt layer by layer; a program for the user holds them all. */
function runs({ purpose, mode, form, elements }: Job): Run[] {
  // Both form settings must be on, and only in the screen printing mode; otherwise all elements go
  // into a single program.
  const isByLayer = mode === MODE.SCREEN_PRINT && form.isProcessByLayer && form.segmentedProcessing
  if (!isByLayer || purpose === 'export') return [{ programs: [{ name: 'gcode.txt', elements }] }]
  // The set drops repeated layer numbers, and the comparison sorts them as numbers, where the
  // default sort would put 10 before 2. Elements on layers 10, 2 and 2 thus give two runs, first 2
  // and then 10.
  const layers = [...new Set(elements.map(({ params }) => params.layer_id as number))].sort((a, b) => a - b)
  return layers.map((layer) => {
    // Each layer number was taken from an element, so this list has at least one entry and own[0]
    // exists. The first element must still have an item, as its id goes into the file name.
    const own = elements.filter(({ params }) => params.layer_id === layer)
    return { programs: [{ name: `layerSegment-${own[0].items[0].id}-gcode.txt`, elements: own }] }
  })
}

/** An open-frame engraver with heads that can be changed, on the network or on a cable. */
export function tk(options: TkOptions): Model<TkInfo, TkDriver> {
  const { id, look, areas, offer, process, isNewer = false } = options
  const { version, productID, extContentId, firmwareContentId, traits, on } = options

  // A key is the mode followed directly by what areaKey makes of the info, so the entries in
  // areas.data must be spelt the same way.
  const area = (info: TkInfo, { mode }: Page): Area =>
    areas.data.find(({ key }) => key === mode + areaKey(info)) ?? areas.base

  // Head and tail are built together because both depend on the same start point. Without one, a
  // real job returns to the origin at its end, but a frame does not.
  function around(job: Job, info: TkInfo) {
    const isFrame = job.purpose === 'frame'
    const { width, height } = area(info, job)
    // A job that is repeated lies where it was, and so does its frame.
    const startPoint = isFromOrigin(job.form)
      ? undefined
      : (sentStartPoint(job) ?? startPointOf(job.box, info.startPointId))
    // The cross or the light spot shows where a frame goes; a job needs neither.
    const isLit = info.gMode === LOCATE_MODE.LOW_LIGHT
    // A frame with the low light on and info.light at 18 gets no cross and a tail with power 18.
    // If info.light is 0, the tail gets no light power. A real job gets neither cross nor light,
    // whatever the locating mode.
    return {
      head: jobHead({
        isFraming: isFrame,
        isCrossOn: isFrame && !isLit,
        width,
        height,
        startPoint,
        typeCommand: typeCommand(job, process),
      }),
      tail: jobTail({
        startPoint,
        lowLightPower: isFrame && isLit && info.light ? info.light : undefined,
        returnsToOrigin: !startPoint && !isFrame,
      }),
    }
  }

  return {
    id,
    version,
    productID,
    extContentId,
    firmwareContentId,
    traits,
    on,
    info: TK_INFO,
    defaultPower: LASER_POWER.TEN,
    losesJob: true,
    helpPages: { ...SUPPORT_PAGES, cancelledJob: 'cancelled-jobs' },
    pictures: machinePictures(look),
    modes: offer.modes,
    plannedModes: [MODE.LASER_PLANE, MODE.SUPER_LASER_PLANE, MODE.SCREEN_PRINT],
    types: offer.types,
    forms: offer.formDefaults,
    elements: offer.elementDefaults,
    speeds: SPEEDS,
    pageFields: () => MODE_FIELDS,
    // The table's keys are text, hence the conversion. With TK1_PROCESS, power 20 finds its own
    // entry with a default of 2 percent, while power 2 has none and takes the general one with 3.
    framing: ({ power }) => process.walkBorder[String(power)] ?? process.walkBorder.default,
    modeTips: {
      [MODE.LASER_CYLINDER]: {
        text: isNewer ? 'device.tk2.cylinder_connected_placed_tip' : 'device.tk1.cylinder_connected_placed_tip',
        link: '/doc/tk-series/rotary-attachment-tips',
      },
    },
    settings: tkSettings,
    screens: isNewer ? NEWER_SCREENS : TK_SCREENS,
    isLit: ({ isFraming, isLowLight }) => isFraming || isLowLight,
    jobScreen: {
      // The power is converted before comparing, so 40 as text counts too.
      notice: ({ power }) =>
        isNewer && Number(power) === LASER_POWER.FORTY ? 'device.process.air_assist_set_tip_for_40w' : undefined,
      warning: (info) => (hasRedDot(info) ? 'device.process.over_temperature_tip' : undefined),
      framesByHand: (info, page) => framesByHand(options, info, page),
    },

    checks: tkChecks(isNewer),
    job: {
      runs,
      around,
      isAroundSent: true,
      head: ({ form }) => travelHead(isFromOrigin(form)),
      params: (job, info) =>
        jobParams({ page: job, area: area(info, job), process, info, isFrame: job.purpose === 'frame' }),
      element: (element, params, job, info) =>
        completeElement(element, params, {
          area: area(info, job),
          // The head lines must stand before the element's own config, so they are joined in front
          // of it here.
          head: (config, isPicture) => elementHead(isNewer ? 'tk2' : 'tk1', isPicture, hasRedDot(info)) + config,
        }),
      /** None where the job is placed by the cross. */
      framing: (settings, info) => ({
        ...settings,
        power: headPower(process, info, info.gMode === LOCATE_MODE.RED_CROSS ? 0 : settings.power),
      }),
      basis: (info, { form }) => jobOffset(process, info, form),
      timeProfile: 5,
      // The mode is looked at before the power: with TK1_PROCESS, a cylinder job gets a vector
      // acceleration of 330 even with head 2, which gets 150 in the other modes.
      timeConfig: (mode, { power }) => process.timeConfig(mode, power),
    },

    bed: areas.base,
    area,
    ...(isNewer && {
      marks: printArea,
      phoneCamera: { modes: [MODE.LASER_PLANE], help: '/doc/tk-series/shooting-background-tips' },
      testCard: { note: 'app_v2_2.relative_coordinate_processing' },
    }),
    // Needs only the link, not a machine. Every kind other than WIFI is asked through the cable's
    // calls.
    identify: (link) => (link.kind === 'WIFI' ? link.calls(HTTP).about() : link.calls(CABLE).about()),
    connect: (machine, link) => connect(machine, link, options),
  }
}
