import { IMAGE_TYPE, PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  connected,
  explainBy,
  fileSize,
  FRAME_CHECKS,
  JOB_CHECKS,
  neededField,
  parametersSet,
  type Check,
  type Job,
  type Model,
  type Page,
} from '@lathmere/framework'
import { ready } from '../flatbed/checks'
import type { Nl1Form } from './catalogues'
import { HEAD_CLEARANCE, hasThickness, isBladeMode } from './distances'
import type { Nl1, Nl1Driver, Nl1Info } from './info'
import { measurePage } from './measure'

const holdsType = (job: Job | undefined, type: string) =>
  !!job?.elements.some(({ items }) => items.some((item) => (item.type === IMAGE_TYPE.BITMAP) === (type === 'BITMAP')))

const inMode = (applies: (page: Page) => boolean, check: Check): Check => ({
  ...check,
  refuses: (machine, about) => !!about.job && applies(about.job) && check.refuses(machine, about),
})

/** Nothing but pictures: the common check would only say that there is nothing. */
const lines = inMode(({ mode }) => mode === MODE.KNIFE_CUT, {
  name: 'lines',
  refuses: (_machine, { job }) => !holdsType(job, 'VECTOR'),
  explain: explainBy('device.process.no_vector_elements'),
})

const PRINTED = ({ mode }: Page) => mode === MODE.PRINTER_KNIFE_CUT
/** The sheet on which a print that is cut out has to fit with its marks; millimetres. */
const SHEET = { width: 182, height: 269 }
const PRINT_CHECKS: readonly Check[] = [
  {
    name: 'vectorCount',
    refuses: (_machine, { job }) => !holdsType(job, 'VECTOR'),
    explain: explainBy('device.process.vector_missing'),
  },
  {
    name: 'bitmapCount',
    refuses: (_machine, { job }) => !holdsType(job, 'BITMAP'),
    explain: explainBy('device.process.bitmap_missing'),
  },
]
const sheet: Check = {
  name: 'A4',
  refuses: (_machine, { job }) =>
    !!job && (Math.round(job.box.width * 10) / 10 > SHEET.width || job.box.height > SHEET.height),
  explain: explainBy('device.process.cut_print_max_size_tip'),
}

const isTooThick = ({ thickness, cushion = 0 }: Nl1Form) => (thickness ?? 0) > HEAD_CLEARANCE - cushion
const thickness: Check = {
  name: 'thickness',
  refuses: (_machine, { job }) => !!job && isTooThick(job.form),
  explain: explainBy('device.measure_guide.materials_over_max_thick'),
}

/** The head is driven into focus by it; the machine can measure it. */
const measured = (field: 'thickness' | 'focalLength', key: string, applies: (mode: string) => boolean): Check<Nl1> => ({
  ...neededField(field, key, (_form, mode) => applies(mode)),
  explain(machine) {
    const { show, editor } = machine.app
    const measure = () => void measurePage(machine, editor.page, editor.changePage)
    show({ key, link: { labelI18nKey: 'device.common.auto_measure', onClick: measure } })
  },
})
/** Measures of the material that have to be known before anything else. */
export const MEASURED = [
  measured('thickness', 'device.process.thickness_is_empty', hasThickness),
  measured('focalLength', 'device.process.focal_length_is_empty', (mode) => !hasThickness(mode) && !isBladeMode(mode)),
]

/** Bytes of a program. */
const TOO_LARGE = 200 * 2 ** 20

const printed = PRINT_CHECKS.map((check) => inMode(PRINTED, check))
const burn: readonly Check<Nl1>[] = [
  lines,
  ...JOB_CHECKS,
  ...printed,
  inMode(PRINTED, sheet),
  ...MEASURED,
  inMode(({ mode }) => hasThickness(mode), thickness),
  parametersSet,
]

export const CHECKS: Model<Nl1Info, Nl1Driver>['checks'] = {
  burn,
  export: burn,
  frame: [lines, ...FRAME_CHECKS, ...printed, ...ready],
  send: [connected, fileSize(TOO_LARGE), ...ready],
  resume: [connected],
  change: [connected],
}
