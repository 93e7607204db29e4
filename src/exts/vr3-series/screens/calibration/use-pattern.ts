import { isJobState, PROCESSING_EVENT } from '@lathmere/common'
import { changeSetting } from '@lathmere/framework'
import { ref, watch, type Ref } from 'vue'
import type { Vr3 } from '../../info'
import { sendPattern } from '../../offset-calibration'

/** Does a task while the flag says so; a second one meanwhile is passed over. */
export async function whileTrue(flag: Ref<boolean>, task: () => Promise<unknown>): Promise<void> {
  if (flag.value) return
  flag.value = true
  try {
    await task()
  } finally {
    flag.value = false
  }
}

/** Gives the machine the pattern to burn, or takes it back. */
export function usePattern(machine: Vr3) {
  const hasPattern = ref(false)
  /** Whether the pattern is on its way to the machine or back. */
  const isSending = ref(false)
  /** Whether the machine has burnt it since the step began. */
  const isBurnt = ref(false)

  // Two words may follow each other at once, and both count.
  watch(
    () => machine.info.status,
    (status) => {
      if (status === PROCESSING_EVENT.FINISH_PROCESS) isBurnt.value = true
      if (!isJobState(status)) hasPattern.value = false
    },
    { flush: 'sync' },
  )
  const stop = () => changeSetting(machine, 'stop', async () => machine.driver?.stop(), [])

  const togglePattern = () =>
    whileTrue(isSending, async () => {
      if (hasPattern.value) await stop()
      else hasPattern.value = await sendPattern(machine)
    })
  function forgetPattern(): void {
    hasPattern.value = false
    isBurnt.value = false
  }
  /** A machine that waits for its button would take no other job. */
  async function takePatternBack(): Promise<void> {
    if (hasPattern.value) await stop()
  }
  return { hasPattern, isSending, isBurnt, togglePattern, forgetPattern, takePatternBack }
}
