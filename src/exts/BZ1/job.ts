import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE, SCAN_ORDER } from '@lathmere/common'
import {
  accessoryLines,
  axisRow,
  completeElement,
  isCurved,
  makeFrame,
  makeProgram,
  Refused,
  rotateMultipleOf,
  type Around,
  type Job,
  type JobRules,
  type Page,
  type JobParams,
} from '@lathmere/framework'
import { airGears, isWeak } from './air'
import { areaOf } from './areas'
import { TYPES } from './catalogues'
import { frameOffset, lastPointedAt, showsCross } from './head'
import { buildOf, type Bz1, type Bz1Info } from './info'
import { elementHead, programHead, programTail, travelHead, type ProgramAbout } from './templates'

const isFrame = ({ purpose }: Job) => purpose === 'frame'
/** The beam goes up and down with a surface. A frame is shown from above. */
const isFollowed = (job: Job) => isCurved(job.mode) && !isFrame(job)

const COLOR = TYPES.find(({ value }) => value === TYPE.VECTOR_ENGRAVING)!.color

/** The build of the main board's firmware since which it moves as it does today. */
const NEW_MOTION = 11
const ACCELERATION_MM_PER_S2 = 2500
const ROLLER_MULTIPLE = 0.6
/** Way of the feeder's axis for a millimetre of the material (mm). */
const FEEDER_MULTIPLE = 1.8044
/** Percent, for the weak beam that shows a frame. */
const SPOT_POWER = 0.8

/** Way of the axis that turns or feeds the material, for a millimetre of it; nothing where it lies still. */
function turnOf(page: Page): number | undefined {
  if (page.mode === MODE.LASER_CONVEYOR_FEEDER) return FEEDER_MULTIPLE
  const multiple = rotateMultipleOf(page, ROLLER_MULTIPLE)
  return multiple === undefined ? undefined : Math.abs(multiple)
}

/** The head stays over the top of what turns, to which the user has brought the pointer. */
export const topOf = ({ form }: Page, info: Bz1Info): number => lastPointedAt(info, form.focalLength).y

function onCylinder(page: Page, info: Bz1Info, shift: { x: number; y: number }): Partial<JobParams> {
  const isRoller = (page.form.rotaryAttachmentType ?? ROTATE_MODE.ROLLER) === ROTATE_MODE.ROLLER
  const top = topOf(page, info)
  const rotateMultiple = isRoller ? -1 : 1
  return {
    rotateMultiple,
    start: { x: 0, y: top - shift.y, z: 0 },
    transform: [axisRow('P1', 'X', shift.x), axisRow('P2', 'U', top, rotateMultiple)],
  }
}

/** Heights of a surface count down from where a risen head is sharp. */
const SURFACE = { z_base: 0, z_max: 0 }

/** Motion of the machine for a job. The cross shows a frame. */
function params(job: Job, info: Bz1Info): Partial<JobParams> {
  const { mode, form } = job
  const { width, height, startX = 0, startY = 0 } = areaOf(mode)
  const shift = isFrame(job) ? frameOffset(info, job) : { x: 0, y: 0 }
  const common = {
    accel: ACCELERATION_MM_PER_S2,
    sinksOverWork: true,
    size: { w: width, h: height },
    offset: { x: -shift.x || 0, y: -shift.y || 0 },
    start: { x: startX, y: 0, z: 0 },
    processDirection: {
      direct: form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT,
      angle: 0,
    },
  }
  if (mode === MODE.LASER_CYLINDER) return { ...common, ...onCylinder(job, info, shift) }
  if (mode !== MODE.LASER_CONVEYOR_FEEDER)
    return {
      ...common,
      ...(isCurved(mode) && SURFACE),
      transform: [axisRow('P1', 'X', shift.x), axisRow('P2', 'Y', shift.y)],
    }
  return {
    ...common,
    rotateMultiple: 1,
    start: { x: startX, y: startY - shift.y, z: 0 },
    transform: [axisRow('P1', 'X', shift.x), axisRow('P2', 'U', startY)],
  }
}

function about(job: Job, info: Bz1Info): ProgramAbout {
  const { width, height } = areaOf(job.mode)
  const isFraming = isFrame(job)
  const returns = job.mode !== MODE.LASER_CONVEYOR_FEEDER || info.feederReturns
  return {
    isFraming,
    isCrossOn: isFraming && showsCross(info),
    width,
    height,
    origin: info.place,
    turn: turnOf(job),
    turnsBack: turnOf(job) !== undefined && returns,
    accessories: isFraming ? undefined : accessoryLines(info),
    curve: isFollowed(job) ? { gear: airGears(info)?.engrave, color: COLOR } : undefined,
  }
}

export function around(job: Job, info: Bz1Info): Around {
  const values = about(job, info)
  return { head: programHead(values), tail: programTail(values) }
}

/** A job depends on where the head is now. Who cannot tell leaves what was known; one that still moves is refused. */
async function readHead({ driver, app }: Bz1): Promise<void> {
  await driver?.readHead().catch((error) => {
    if (error instanceof Refused) throw error
    app.log.error('the place of the head was not read', error)
  })
}

export const JOB_RULES: JobRules<Bz1Info> = {
  params,
  around,
  isAroundSent: true,
  head: travelHead,
  element(element, values, job, info) {
    const { focalLength } = job.form
    const isCut = element.processingType === TYPE.VECTOR_CUTTING
    const gears = isFrame(job) ? undefined : airGears(info)
    const isSteady = isCut && !isWeak(info)
    const complete = completeElement(element, values, {
      area: areaOf(job.mode),
      head: (config, isPicture) =>
        (isFollowed(job) ? '' : elementHead({ isPicture, isSteady, gear: gears?.[isCut ? 'cut' : 'engrave'] })) +
        config,
    })
    if (isFollowed(job)) return complete
    const drop = element.cuttingDrop ? (element.cuttingDropValue ?? 0) : 0
    return { ...complete, z: (Number(focalLength) || 0) + drop }
  },
  basis: (info, page) => (page.mode === MODE.LASER_CYLINDER ? topOf(page, info) : 0),
  framing: (settings, info) => ({ ...settings, power: showsCross(info) ? 0 : SPOT_POWER }),
  async program(machine, ...job) {
    await readHead(machine as Bz1)
    return makeProgram(machine, ...job)
  },
  async frame(machine, ...job) {
    await readHead(machine as Bz1)
    return makeFrame(machine, ...job)
  },
  timeProfile: 2,
  timeFacts: (_program, info) => ({ motionVersion: buildOf(info) < NEW_MOTION ? 0 : 1 }),
}
