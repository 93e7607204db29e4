import { JOB_DESCRIPTION, type JobDescription } from '@lathmere/common'
import type { Host, Job, Run } from '@lathmere/framework'
import { HEADS } from '../heads'
import { headOf } from './tasks'

export const describe = ({ programs }: Run): JobDescription => {
  const entries = programs.map((program, index) => {
    const about = { cycle_num: 1, tool_type: HEADS[headOf(program)].toolType, file_name: program.name }
    return [`t_${index}`, about] as const
  })
  return { task_total: entries.length, task_list: entries.map(([name]) => name), ...Object.fromEntries(entries) }
}

/** Packs what the machine does at one press of its button, and answers the path of the zip. */
export async function packJob({ files }: Pick<Host, 'files'>, { folder }: Job, run: Run): Promise<string> {
  const description = folder + JOB_DESCRIPTION
  await files.write(description, JSON.stringify(describe(run)))
  const archive = `${folder}job.zip`
  await files.zipFiles([...run.programs.map(({ name }) => folder + name), description], archive)
  return archive
}
