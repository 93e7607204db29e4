import { INK_CAP, RAISED_CAP_DEPTH } from '@lathmere/common'
import {
  makeProgram,
  manifestOf,
  type JobElement,
  type App,
  type Job,
  type JobRules,
  type Program,
  type JobParams,
} from '@lathmere/framework'
import type { Nl3Form } from '../catalogues'
import type { Nl3Info } from '../info'
import { toRedCross } from '../offsets'
import { inkHead } from './templates'

/** Millimetres of the page that one way of the head prints. */
const STRIPE = 3.615
/** Dots an inch: along the ways they are counted for this density, whatever is chosen, and across them it is fixed. */
const DENSITY = { along: 635, across: 1212 }
const INCH = 25.4

/** Speeds in mm/min by the density of dots: the finer, the slower. */
const SPEEDS: Readonly<Record<number, number | undefined>> = { 317.5: 28_800, 635: 14_400, 1270: 7200 }

/** Station where the head is cleaned (mm); on its riser the machine's lies higher. */
export const STATION = { spit_x: INK_CAP.x, spit_y: INK_CAP.y, spit_z: INK_CAP.z }
const RAISED_STATION = { ...STATION, spit_z: RAISED_CAP_DEPTH }

export const stationOf = ({ hasBaseBoard }: Nl3Info) => (hasBaseBoard === false ? RAISED_STATION : STATION)

const WAYS = {
  pieces_h: STRIPE,
  retract_height: 3,
  weave: true,
  reverse: false,
  // Speeds between the ways, and up and down, in mm/min.
  F0: 14_400,
  F3: 8400,
  F4: 8400,
}

/** Element with the further values for the kit's routine for prints. */
interface InkElement extends JobElement {
  widthDpi: number
  passNum?: number
  start_x: number
  start_y: number
  z_num: number
  destWidthPixel: number
  destHeightPixel: number
}

/** The kit starts at the lower edge, where the axes have to be for its nozzles. */
export function inkElement(given: JobElement, { focalLen = 0 }: JobParams, { form }: Job, info: Nl3Info): InkElement {
  const { x: beside, y: below } = toRedCross('printer', info.offsets, focalLen)
  const { x, y, cWidth: width = 0, cHeight: height = 0 } = given
  const { widthDpi = DENSITY.along, passNum }: Nl3Form = form
  return {
    ...given,
    ...WAYS,
    ...stationOf(info),
    type: 'bitmap',
    widthDpi,
    passNum,
    speed: SPEEDS[widthDpi] ?? SPEEDS[DENSITY.along],
    start_x: x + beside,
    start_y: y + height - STRIPE + below,
    z_num: focalLen,
    destWidthPixel: Math.ceil((width / INCH) * DENSITY.along * 1.001),
    destHeightPixel: Math.ceil((height / INCH) * DENSITY.across * 0.995),
    head: inkHead({ x: -beside, y: -below }),
    tail: '',
  }
}

/** Lists the pictures for the preview: the ways of the head show nothing of what it prints. */
async function showPictures({ files }: App, { folder }: Job, { elements }: Program, name: string): Promise<string[]> {
  const items = elements.flatMap((group) => group.items)
  const list = items.map(({ id, x, y, width, height }) => ({ x, y, width, height, url: `${id}.png`, stripe: STRIPE }))
  for (const { url } of list) await files.copy(`${folder}originalData/${url}`, `${folder}${name}/${url}`)
  const names = [`${name}/pictures.json`, ...list.map(({ url }) => `${name}/${url}`)]
  await files.write(folder + names[0], JSON.stringify(list))
  return names
}

/** The dots lie in files of their own: the machine takes them and their program in a zip. */
export const printProgram: NonNullable<JobRules['program']> = async (machine, job, program, signal) => {
  const { files, kit } = machine.app
  const [first, ...others] = program.elements
  const elements = [{ ...first, params: { ...first.params, clean_before_job: true } }, ...others]
  await makeProgram(machine, job, { ...program, elements, routine: 'inkJetGCodeSync' }, signal)
  const name = program.name.replace('_gcode.txt', '')
  const dots = `${job.folder}${name}/dots/`
  // A smaller print must not take the rest of a larger one with it.
  await files.emptyAppDirSync(dots)
  const manifestName = manifestOf(program.name)
  await kit.inkJetMdb({ inputDir: `${job.folder}originalData`, outputDir: dots, manifestName })
  signal.throwIfAborted()
  await files.copy(job.folder + program.name, `${dots}print_gcode.txt`)
  const archive = `${name}/ink_print.zip`
  await files.zipDir(dots, job.folder + archive)
  const [pictures, ...shown] = await showPictures(machine.app, job, program, name)
  return { ...program, files: [archive, pictures, ...shown], pictures }
}
