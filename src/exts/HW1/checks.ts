import { PROCESSING_MODE } from '@lathmere/common'
import { connected, JOB_CHECKS, parametersSet, type Check, type Model } from '@lathmere/framework'
import { ready } from '../flatbed/checks'
import { focalLength } from './focus'

/** The head drives into focus by itself, once the material's size is known. */
const inFocus: Check = {
  name: 'focalLen',
  refuses: (_machine, { job }) => !!job && focalLength(job) === undefined,
  tell({ host }) {
    const isFlat = host.editor.pageValues.mode === PROCESSING_MODE.LASER_PLANE
    host.tell(`device.process.${isFlat ? 'thickness_is_empty' : 'catch_data_empty'}`)
  },
}
const job = [...JOB_CHECKS, inFocus, parametersSet]

export const CHECKS: Model<any, any>['checks'] = {
  burn: job,
  export: job,
  frame: [],
  send: ready,
  resume: [connected],
  change: [connected],
}
