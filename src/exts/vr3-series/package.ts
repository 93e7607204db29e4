import {
  clockText,
  estimateTime,
  FOLDERS,
  frameSettings,
  makePrograms,
  prepareJob,
  type App,
  type Job,
  type Machine,
  type Run,
} from '@lathmere/framework'
import { usesAttachment } from './config'

const PREVIEW_SIZE = { width: 200, height: 200 }

/** The sources that a job uses. */
export const lightsOf = ({ elements }: Pick<Job, 'elements'>): readonly string[] => [
  ...new Set(elements.map(({ params }) => params.processingLightSource ?? 'blue')),
]

/** Facts about a job for the machine's own screen. */
function describeJob(job: Pick<Job, 'mode' | 'elements' | 'seconds'>, now: Date): object {
  const lights = lightsOf(job)
  return {
    mode: job.mode,
    light: lights.length > 1 ? 'mixed' : lights[0],
    create_time: clockText(now, '/'),
    axis: usesAttachment(job.mode) ? 'U' : '',
    ...(job.seconds !== undefined && { time: String(Math.round(job.seconds)) }),
  }
}

/** Writes the bytes behind a picture's address to a file. */
export async function writePicture({ files }: App, picture: string, path: string): Promise<void> {
  await files.write(path, new Uint8Array(await (await fetch(picture)).arrayBuffer()))
}

async function writePreview(app: App, picture: string, folder: string): Promise<void> {
  const { files } = app
  const drawn = `${folder}preview.png`
  await writePicture(app, picture, drawn)
  await files.copyFileToNewFile({
    oldFile: drawn,
    newFile: `${folder}preview.jpg`,
    isResizeImg: true,
    size: PREVIEW_SIZE,
  })
}

/**
 * Packs a job into the one file that the machine takes, and answers its path. All of it comes from the job's own
 * folder: a machine must never get what another job has left.
 */
export async function packJob(app: App, job: Job, { programs: [program] }: Run): Promise<string> {
  const { files, log } = app
  const folder = `${job.folder}tar/`
  if (!job.frame) throw new Error('a job for this machine needs its frame')
  await files.copy(job.folder + job.frame.name, `${folder}border.gcode`)
  await files.copy(job.folder + program.name, `${folder}motion.gcode`)
  await files.write(`${folder}description.json`, JSON.stringify(describeJob(job, new Date())))
  const members = ['border.gcode', 'motion.gcode', 'description.json']
  if (job.picture)
    await writePreview(app, job.picture, folder).then(
      () => members.unshift('preview.jpg'),
      // The machine then shows none.
      (error) => log.warn('a job has no preview', error),
    )
  const archive = `${job.folder}quorvel.qf`
  await files.createTarFile(members, folder, archive)
  return archive
}

/** Hands out the open page's job as the machine takes it. */
export async function sharePackage(machine: Machine, signal: AbortSignal): Promise<void> {
  const { app } = machine
  const prepared = await prepareJob(machine, await app.page('burn'), 'burn', signal, machine.model.checks.export)
  // The job that is being sent lies in the folder of its own.
  const apart = { ...prepared, folder: FOLDERS.export }
  const job = await estimateTime(machine, await makePrograms(machine, apart, frameSettings(machine), signal))
  await app.files.shareFile(await packJob(app, job, job.runs[0]))
}
