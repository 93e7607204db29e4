import { noteErrand, PROGRAM, type Job, type Run, type Transfer } from '@lathmere/framework'
import { refusalOf } from '../flatbed/sending'
import { isBladeMode } from './distances'
import { wakeMachine } from './head-moves'
import type { Nl1, Tool } from './info'
import type { Nl1Session } from './session'

const UPLOAD = '/cnc/data?action=upload&id=-1'

/** Address to which a job is sent. Machines with newer firmware know the ids of jobs. */
export const jobAddress = ({ info }: Nl1, { id = '' }: Job): string =>
  info.taskId === undefined ? UPLOAD : `${UPLOAD}&taskId=${encodeURIComponent(id)}`

/** Says what works in the next program. */
export const useTool = ({ calls }: Nl1Session, type: Tool): Promise<unknown> => calls.useTool({ params: { type } })

/** Sends a job, which then waits for the machine's button. */
export async function sendJob(session: Nl1Session, job: Job, run: Run, transfer: Transfer): Promise<void> {
  const { machine, calls, flatbed } = session
  await wakeMachine(session)
  await useTool(session, isBladeMode(job.mode) ? 'Knife' : 'Laser')
  await calls.forgetProgress()
  await flatbed.send(job, run, transfer)
  if (machine.info.taskId !== undefined) machine.update({ taskId: job.id })
}

/** Sends a program by which the machine is set; it waits for the button, too. */
export async function sendTest(session: Nl1Session, program: string, tool: Tool): Promise<void> {
  const { machine, calls, flatbed } = session
  await wakeMachine(session)
  await useTool(session, tool)
  noteErrand(machine, PROGRAM)
  await flatbed.handOver(() =>
    calls.program({ data: program }).catch((error) => {
      throw refusalOf(machine, error)
    }),
  )
}
