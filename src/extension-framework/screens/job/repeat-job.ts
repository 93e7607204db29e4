import { watch } from 'vue'
import { forgetJob } from '../../job/job-monitor'
import { stopMachine } from '../../machine/busy'
import type { JobState } from './job-state'
import { sendJob } from './send-job'
import { PROCESS_STATUS } from './steps'

/**
 * Back to the preview: for the next run, or one that was given up; when all are done, for the whole job once more.
 */
export function repeatJob(page: JobState): void {
  const { machine, job, state, done, isAllDone } = page
  if (job) page.job = { ...job, done: isAllDone ? undefined : done }
  forgetJob(machine)
  state.isThere = false
  state.isRepeated = true
  state.sent = 0
}

/** While the head stands elsewhere than when the job was sent, the user is asked whether to send it again. */
export function offerToSendAgain(page: JobState): void {
  const { machine } = page
  const { host, model } = machine
  const question = {
    title: 'ipad.dialog.tips',
    content: 'device.process.head_moved',
    yes: 'device.process.send_again',
    no: 'device.process.keep_job',
  }
  watch(
    () => page.status === PROCESS_STATUS.READY && !!model.jobPage?.isMisplaced?.(machine.info),
    async (isMisplaced, _before, onCleanup) => {
      // The question goes with the reason for it.
      const over = new AbortController()
      onCleanup(() => over.abort())
      if (!isMisplaced || (await host.ask(question, over.signal)) !== 'yes') return
      repeatJob(page)
      await stopMachine(machine)
      await sendJob(page)
    },
  )
}
