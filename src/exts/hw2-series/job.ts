import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { completeElement, isCurved, workingHeight, type Job, type JobRules } from '@lathmere/framework'
import { TYPES } from './catalogues'
import { MOTION, OPEN_SIDES, timeConfig } from './config'
import { focalLength } from './focus'
import type { AirAssist, Hw2Info } from './info'
import { jobParams } from './job-params'
import { curveAround, elementTail, lineHead, pictureHead, programAround } from './templates'
import type { Wording } from './wordings'

/** The air on the machine's own scale. */
const airOf = ({ engrave, cut }: AirAssist, type: string = TYPE.VECTOR_ENGRAVING) =>
  Math.round((type === TYPE.VECTOR_CUTTING ? cut : engrave) * 2.55)

const COLOR = TYPES.find(({ value }) => value === TYPE.VECTOR_ENGRAVING)!.color

/** The acceleration in mm/s²: some machines can be told to hurry. */
const accelOf = ({ isXAxisAccelBoost }: Hw2Info) => MOTION.accel * (isXAxisAccelBoost ? 2 : 1)

/** Facts about a job for the machine's own list. */
function workOf(job: Job) {
  const { speed, power } = job.elements[0]?.params ?? {}
  return { mode: job.mode, material: job.form.material, focalLen: focalLength(job), speed, power }
}

export const hw2Job = (wording: Wording): JobRules<Hw2Info> => {
  const { name } = wording
  return {
    params: (job, info) => ({ ...jobParams(job, info), accel: accelOf(info) }),
    around(job, info) {
      const { mode, area } = job
      if (isCurved(mode)) {
        const own = wording.curve(info, mode === MODE.LASER_CYLINDER_CURVED_SURFACE)
        return curveAround({ name, color: COLOR, air: airOf(info.airPumpConfig), ...own })
      }
      const isFed = mode === MODE.LASER_CONVEYOR_FEEDER
      return programAround({
        name,
        work: workOf(job),
        own: wording.own(info, accelOf(info)),
        feederStart: isFed ? area.startY : undefined,
        isReset: !isFed || info.isFinishReset,
      })
    },
    element(given, params, { mode, area }, info) {
      let tail = ''
      const element = completeElement(given, params, {
        area,
        head(config, isPicture, taken) {
          const about = wording.config(config, isPicture, taken)
          if (isCurved(mode)) return about
          tail = elementTail(name, isPicture)
          const air = airOf(info.airPumpConfig, taken.processingType)
          return (isPicture ? pictureHead(name, air, params.start.y ?? 0) : lineHead(name, air)) + about
        },
      })
      if (isCurved(mode)) return element
      return { ...element, ...workingHeight(element, params.focalLen), tail }
    },
    timeProfile: 1,
    timeConfig,
    openSides: OPEN_SIDES,
    countsDown: () => true,
  }
}
