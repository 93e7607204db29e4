import { PROCESSING_MODE } from '@lathmere/common'
import { connected, explainBy, JOB_CHECKS, parametersSet, type Check, type Model } from '@lathmere/framework'
import { ready } from '../flatbed/checks'
import { FOCUS_HEIGHT, focalLength, isHeld, surfaceHeight } from './focus'

/** Rollers that stand far apart hold thick cylinders only. */
const held: Check = {
  name: 'rollers',
  refuses: (_machine, { job, page = job }) => page?.mode === PROCESSING_MODE.LASER_CYLINDER && !isHeld(page.form),
  explain: explainBy('device.process.cylinder_falls'),
}
/** The head drives into focus by itself, once the material's size is known. */
const inFocus: Check = {
  name: 'focalLen',
  refuses: (_machine, { job, page = job }) => !!page && focalLength(page) === undefined,
  explain({ app }, { job, page = job }) {
    const isFlat = page?.mode === PROCESSING_MODE.LASER_PLANE
    app.showToast(isFlat ? 'device.process.thickness_is_empty' : 'device.process.catch_data_empty')
  },
}
/** The lens has to pass over what turns. */
const passable: Check = {
  name: 'height',
  refuses: (_machine, { job }) =>
    job?.mode === PROCESSING_MODE.LASER_CYLINDER && (surfaceHeight(job) ?? 0) > FOCUS_HEIGHT,
  explain: explainBy('device.measure_guide.materials_over_max_thick'),
}
/** Measures of the material that have to be known before anything else. */
export const MEASURED = [held, inFocus]
const job = [...JOB_CHECKS, ...MEASURED, passable, parametersSet]

export const CHECKS: Model<any, any>['checks'] = {
  burn: job,
  export: job,
  frame: [],
  send: ready,
  resume: [connected],
  change: [connected],
}
