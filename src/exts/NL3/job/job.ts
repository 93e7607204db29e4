import {
  HEAD_OFFSETS,
  PROCESSING_MODE as MODE,
  PROCESSING_TYPE as TYPE,
  SCAN_DIRECTION,
  SCAN_ORDER,
  type TransformRow,
} from '@lathmere/common'
import {
  accessoryLines,
  axisRow,
  completeElement,
  makeProgram,
  powerFactor,
  rotateMultipleOf,
  workingHeight,
  type JobElement,
  type Job,
  type JobRules,
  type JobParams,
  type Page,
} from '@lathmere/framework'
import type { Nl3Form } from '../catalogues'
import { HEADS } from '../heads'
import type { Nl3Info } from '../info'
import { toRedCross, type Offsets } from '../offsets'
import { inkElement, printProgram, stationOf } from './ink'
import { headOf, runsOf } from './tasks'
import { laserHead, laserTail, programAround } from './templates'
import { heightOver, toolElement } from './tools'

const ORIGIN = { x: 0, y: 0 }
/** Millimetres from the head to thick material. */
const LOW_HEAD = 20

const isFrame = ({ purpose }: Job) => purpose === 'frame'

const headOfJob = ({ runs: [{ programs }] }: Job) => headOf(programs[0])

/** The axes tell where the red cross is. It shows frames; heads work beside it, and prints have places of their own. */
function redCrossOf(job: Job, offsets: Offsets, distance: number) {
  const head = headOfJob(job)
  if (isFrame(job) || head === 'PRINTER') return ORIGIN
  if (head === 'LASER') return toRedCross('laser', offsets, distance)
  return HEADS[head].isActive ? toRedCross('active_cut', offsets, distance) : HEAD_OFFSETS.passive_to_redCross
}

/** Way of the roller's axis for a millimetre around the object (mm), as other machines have it. */
const ROLLER = 0.6

/**
 * The row on which the head begins and ends: over a cylinder it stays where the user has brought it, if that is known.
 */
const rowOf = ({ mode }: Page, { place }: Nl3Info) => (mode === MODE.LASER_CYLINDER ? place?.y : 0)

/** Axis across the bed, on which the material moves or the head, and the start of the job. */
function acrossBed(job: Job, info: Nl3Info, offset: number): { across: TransformRow; start: JobParams['start'] } {
  const factor = rotateMultipleOf(job, ROLLER)
  const y = rowOf(job, info)
  const start = { x: 0, y, z: 0 }
  if (factor === undefined) return { across: axisRow('P2', 'Y', offset), start }
  return { across: axisRow('P2', 'U', (y ?? 0) + offset, factor / ROLLER), start }
}

function jobParams(job: Job, info: Nl3Info): Partial<JobParams> {
  const { area } = job
  const form: Nl3Form = job.form
  const focalLen = Number(form.focalLen) || 0
  const { x, y } = redCrossOf(job, info.offsets, focalLen)
  const { across, start } = acrossBed(job, info, -y || 0)
  const isUpwards = form.scanDirection === SCAN_DIRECTION.BOTTOM_TO_TOP
  return {
    delta: 0.1,
    neg_sign: 0,
    swap_xy: 0,
    accel: 2000,
    size: { w: area.width, h: area.height },
    start,
    offset: { x, y },
    transform: [axisRow('P1', 'X', -x || 0), across],
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    focalLen: isFrame(job) ? 0 : focalLen,
    sinksOverWork: true,
  }
}

/** Open nozzles dry: the ink head ends where it is covered, unless thick material lies in its way. */
function endOf(job: Job, info: Nl3Info) {
  const { focalLen }: Nl3Form = job.form
  if (headOfJob(job) !== 'PRINTER' || (focalLen && focalLen <= LOW_HEAD)) return { x: 0, y: rowOf(job, info) ?? 0 }
  const { spit_x: x, spit_y: y, spit_z: z } = stationOf(info)
  return { x, y, z }
}

function laserElement(given: JobElement, params: JobParams, job: Job, info: Nl3Info): JobElement {
  const height = workingHeight(given, params.focalLen)
  let tail = ''
  const element = completeElement(given, params, {
    area: job.area,
    head(config, isPicture, taken) {
      tail = laserTail(isPicture)
      const { transform = [] } = params
      const offset = Object.fromEntries(transform.map((row) => [row.targetKey.toLowerCase(), row.offset]))
      const laser = { powerFactor: powerFactor(taken), offset, useOffset: true }
      const isCut = taken.processingType === TYPE.VECTOR_CUTTING
      const air = info.hasAirPump && !isFrame(job) ? (isCut ? info.airassistCut : info.airassistGrave) : undefined
      return laserHead({ isPicture, isCut, focalLen: height.z ?? 0, laser, air }) + config
    },
  })
  return { ...element, ...height, tail }
}

export const JOB: JobRules<Nl3Info> = {
  params: jobParams,
  // A frame goes on from where the head was.
  around: (job, info) =>
    isFrame(job)
      ? programAround(info.place ?? ORIGIN)
      : programAround(endOf(job, info), { head: headOfJob(job), accessories: accessoryLines(info) }),
  element(given, params, job, info) {
    const head = headOfJob(job)
    if (isFrame(job) || head === 'LASER') return laserElement(given, params, job, info)
    return head === 'PRINTER'
      ? inkElement(given, params, job, info)
      : toolElement(given, head, info.offsets, heightOver(job.form))
  },
  /** How the machine moves depends on the head that works. */
  program: (machine, job, program, signal) =>
    (headOf(program) === 'PRINTER' ? printProgram : makeProgram)(
      machine,
      { ...job, runs: [{ programs: [program] }] },
      program,
      signal,
    ),
  runs: runsOf,
  basis: (info, page) => ({ offsets: info.offsets, height: heightOver(page.form), row: rowOf(page, info) }),
  timeProfile: 7,
  timeConfig: (mode) =>
    mode === MODE.LASER_CYLINDER
      ? { vectorAccel: 300, bitmapAccel: 950, thresholdAngle: 175 }
      : { vectorAccel: 300, bitmapAccel: 700, thresholdAngle: 91 },
  /** The red cross shows it. */
  framing: (settings) => ({ ...settings, power: 0 }),
  countsDown: () => true,
}
