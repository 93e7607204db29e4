import { JOB_DESCRIPTION, TOOL_TYPE, type JobDescription } from '@lathmere/common'
import type { App, Job, Program, Run } from '@lathmere/framework'
import { HEADS } from '../heads'
import { hasOwnPen, headOf } from './tasks'

/** Path of the file for the machine: the program, or for a print the zip that holds it with its dots. */
const fileOf = ({ name, files }: Program) => files?.[0] ?? name

export const describeRun = ({ programs }: Run): JobDescription => {
  const entries = programs.map((program, index) => {
    const about = {
      cycle_num: 1,
      tool_type: hasOwnPen(program) ? TOOL_TYPE.BRUSH_CUSTOM : HEADS[headOf(program)].toolType,
      file_name: fileOf(program).split('/').at(-1)!,
    }
    return [`t_${index}`, about] as const
  })
  return { task_total: entries.length, task_list: entries.map(([name]) => name), ...Object.fromEntries(entries) }
}

/** Packs what the machine does at one press of its button, and answers the path of the zip. */
export async function packJob({ files }: Pick<App, 'files'>, { folder }: Job, run: Run): Promise<string> {
  const description = folder + JOB_DESCRIPTION
  await files.write(description, JSON.stringify(describeRun(run)))
  // Files from another folder come into the zip without one.
  const archive = `${folder}package/job.zip`
  await files.zipFiles([...run.programs.map((program) => folder + fileOf(program)), description], archive)
  return archive
}
