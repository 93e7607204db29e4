import { HEAD_OFFSETS, PROCESSING_TYPE as TYPE, SCAN_DIRECTION, SCAN_ORDER } from '@lathmere/common'
import {
  accessoryLines,
  axisRow,
  completeElement,
  makeProgram,
  powerFactor,
  workingHeight,
  type ElementParams,
  type Job,
  type JobRules,
  type Values,
} from '@lathmere/framework'
import { HEADS } from '../heads'
import type { Nl3Info } from '../info'
import { toRedCross, type Offsets } from '../offsets'
import { inkElement, printProgram } from './ink'
import { headOf, runsOf } from './tasks'
import { laserHead, laserTail, programAround } from './templates'
import { toolElement } from './tools'

const isFrame = ({ purpose }: Job) => purpose === 'frame'

const headOfJob = ({ runs: [{ programs }] }: Job) => headOf(programs[0])

/** The axes tell where the red cross is. It shows frames; heads work beside it, and prints have places of their own. */
function redCrossOf(job: Job, offsets: Offsets, distance: number) {
  const head = headOfJob(job)
  if (isFrame(job) || head === 'PRINTER') return { x: 0, y: 0 }
  if (head === 'LASER') return toRedCross('laser', offsets, distance)
  return HEADS[head].isActive ? HEAD_OFFSETS.active_cut_to_redCross : HEAD_OFFSETS.passive_to_redCross
}

function jobParams(job: Job, { offsets }: Nl3Info): Values {
  const { form, area } = job
  const focalLen = Number(form.focalLen) || 0
  const { x, y } = redCrossOf(job, offsets, focalLen)
  const isUpwards = form.scanDirection === SCAN_DIRECTION.BOTTOM_TO_TOP
  return {
    ...{ delta: 0.1, neg_sign: 0, swap_xy: 0, accel: 2000 },
    size: { w: area.width, h: area.height },
    ...{ start: { x: 0, y: 0, z: 0 }, offset: { x, y } },
    transform: [axisRow('P1', 'X', -x || 0), axisRow('P2', 'Y', -y || 0)],
    processDirection: { direct: isUpwards ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT, angle: 0 },
    focalLen: isFrame(job) ? 0 : focalLen,
  }
}

function laserElement(given: ElementParams, params: Values, { area }: Job): ElementParams {
  const height = workingHeight(given, params.focalLen)
  let tail = ''
  const element = completeElement(given, params, {
    area,
    head(config, isPicture, taken) {
      tail = laserTail(isPicture)
      const [{ offset: x }, { offset: y }] = params.transform
      const laser = { powerFactor: powerFactor(taken), offset: { x, y }, useOffset: true }
      const isCut = taken.processingType === TYPE.VECTOR_CUTTING
      return laserHead({ isPicture, isCut, focalLen: height.z, laser }) + config
    },
  })
  return { ...element, ...height, tail }
}

export const JOB: JobRules<Nl3Info> = {
  params: jobParams,
  around: (job, info) => programAround(isFrame(job) ? undefined : accessoryLines(info)),
  element(given, params, job, info) {
    const head = headOfJob(job)
    if (isFrame(job) || head === 'LASER') return laserElement(given, params, job)
    return head === 'PRINTER' ? inkElement(given, params, job, info) : toolElement(given, head)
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
  timeProfile: 7,
  timeConfig: () => ({ vectorAccel: 300, bitmapAccel: 700, thresholdAngle: 91 }),
  countsDown: () => true,
}
