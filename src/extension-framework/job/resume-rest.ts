import { PROCESSING_EVENT } from '@/common/enums'
import type { App } from '../machine/app'
import type { Machine } from '../machine/machine'
import { isKept } from './folders'
import type { Job } from './job'
import { endOfJob } from './job-monitor'
import { isUnderWay, jobTimes, progressOf } from './job-progress'
import { readJob } from './read-job'

const { FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT

type Task = NonNullable<Awaited<ReturnType<App['tasks']['last']>>>

/** Seconds that a run has taken. Nothing when it didn't come to its end, as far as anybody knows. */
function secondsOfRun(machine: Machine, job: Job, { id, currentStatus, timeUse = 0, finishedAt = Infinity }: Task) {
  const { total, used } = jobTimes(machine, job, timeUse)
  if (currentStatus === FINISH_PROCESS) return used
  // It may have ended while no page was there to hear of it.
  const { taskId, status } = machine.info
  const isHeld = currentStatus !== CANCEL_PROCESS && taskId === id
  const isOver = status === FINISH_PROCESS || Date.now() >= finishedAt + total * 1000
  return isHeld && total > 0 && isOver ? total : undefined
}

/**
 * Takes up a job of several runs that stood between two of them when its page was closed by the browser, and not by the
 * user. It shows the last run's end again, and begins nothing.
 */
export async function resumeRest(machine: Machine): Promise<void> {
  const { info, app } = machine
  const progress = progressOf(machine)
  const isFree = () => !progress.job && !isUnderWay(machine.info.status)
  const task = isFree() ? await app.tasks.last(info.snCode) : undefined
  if (!task || task.manualSet || !(await isKept(machine, task.id))) return
  const job = await readJob(machine, task.id)
  const seconds = secondsOfRun(machine, job, { ...task, ...endOfJob(machine, task.id) })
  const done = { ...job.done, ...(seconds !== undefined && { [job.sent!]: seconds }) }
  const over = Object.keys(done).map(Number)
  if (!over.length || over.length === job.runs.length || !isFree()) return
  const sent = seconds === undefined ? over.at(-1)! : job.sent!
  const shown = { ...job, sent, done }
  const { countsDown, total } = jobTimes(machine, shown, 0)
  const timeUse = (countsDown ? total - done[sent] : done[sent]) * 1000
  Object.assign(progress, { job: shown, status: FINISH_PROCESS, hasBegun: true, timeUse })
}
