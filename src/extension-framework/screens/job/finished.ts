import { formatDuration } from '@/common/duration'
import { translate } from '@/kit'
import type { JobPage } from './job'

/** What is said of a run that is over, and of the job that it belongs to. */
export function summaryOf({ machine, job, done, isAllDone, times }: JobPage) {
  const { runs = [], sent = 0 } = job ?? {}
  const seconds = Object.values(done)
  const total = seconds.reduce((sum, time) => sum + time, 0)
  const hasOthers = runs.length > 1
  const used = formatDuration(times.used)
  const isTotalTold = hasOthers && isAllDone
  return {
    title: !hasOthers
      ? translate('ipad.process.process_complete')
      : isAllDone
        ? translate('mobile.device.nl2.all_tasks_finish')
        : `${translate('device.nl2.work_finish')} ${seconds.length}/${runs.length}`,
    times: [
      { label: isTotalTold ? 'mobile.device.nl2.current_task_time' : 'device.process.time_used', time: used },
      ...(isTotalTold ? [{ label: 'mobile.device.nl2.total_tasks_time', time: formatDuration(total) }] : []),
    ],
    /** What the user has to do now. */
    tips: (runs[sent] && machine.model.jobScreen?.finishedTips?.(runs[sent], !isAllDone)) ?? [],
  }
}
