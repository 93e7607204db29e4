import { PROCESSING_TYPE as TYPE } from '@lathmere/common'
import {
  completeElement,
  makeProgram,
  workingHeight,
  type JobElement,
  type Job,
  type JobRules,
  type JobParams,
} from '@lathmere/framework'
import { bladeDepth } from './blade'
import { TYPES } from './catalogues'
import { timeConfig } from './config'
import { isBladeMode } from './distances'
import type { Nl1Info } from './info'
import { jobParams } from './job-params'
import {
  BLADE_HEAD,
  BLADE_PROGRAM,
  BLADE_TAIL,
  LINE_TAIL,
  lineHead,
  PICTURE_TAIL,
  pictureHead,
  PROGRAM,
} from './templates'

const colorOf = (type?: string) => TYPES.find(({ value }) => value === type)?.color

/** The blade is held by a spring: its depth follows from the pressure. */
function bladeElement(given: JobElement, params: JobParams): JobElement {
  const depth = bladeDepth(given.cutPressure ?? 0)
  return {
    ...completeElement(given, params, { head: () => BLADE_HEAD }),
    tail: BLADE_TAIL,
    angleOffset: 0.5,
    closeOffset: 1,
    angleThreshold: 360,
    cutPressure: depth,
    test_z: depth,
    empty_Z: -3,
  }
}

function laserElement(given: JobElement, params: JobParams, { area }: Job): JobElement {
  const { focalLen } = params
  let tail = LINE_TAIL
  const element = completeElement(given, params, {
    area,
    head(config, isPicture, { processingType }) {
      const color = colorOf(processingType)
      if (!isPicture) return `${lineHead(color, processingType === TYPE.VECTOR_CUTTING)}${config.trimEnd()}\n\n`
      tail = PICTURE_TAIL
      return pictureHead(color) + config
    },
  })
  return { ...element, ...workingHeight(element, focalLen), tail }
}

export const JOB: JobRules<Nl1Info> = {
  params: jobParams,
  around: ({ mode, purpose }) => (isBladeMode(mode) && purpose !== 'frame' ? BLADE_PROGRAM : PROGRAM),
  element: (given, params, job) => (params.isKnifeCut ? bladeElement(given, params) : laserElement(given, params, job)),
  /** The blade's own way lies beside the design, so the user sees another program; pictures are printed before. */
  program(machine, job, program, signal) {
    if (!isBladeMode(job.mode)) return makeProgram(machine, job, program, signal)
    const elements = program.elements.filter(({ items: [{ type }] }) => type !== 'BITMAP')
    return makeProgram(machine, job, { ...program, elements, preview: 'nl1_preview.txt' }, signal)
  },
  timeConfig,
}
