import { isJobState, PROCESSING_EVENT } from '@lathmere/common'
import { changeSetting } from '@lathmere/framework'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { Vr3 } from '../../info'
import {
  applyOffsets,
  clearOffsets,
  finishCalibration,
  giveUpCalibration,
  photographPattern,
  prepareForPattern,
  sendPattern,
  type Offsets,
} from '../../offset-calibration'
import { OFFSETS, PAPER, PATTERN, SPOTS, text } from './steps'

const NOWHERE = { x: 0, y: 0 }
const NO_OFFSETS: Offsets = { blue: NOWHERE, red: NOWHERE }

/** Leads through the calibration: what the machine does when the user goes on, and what it has told meanwhile. */
export function useCalibration(machine: Vr3, last: number, close: () => void) {
  const { host } = machine
  const active = ref(PAPER)
  /** Whether the machine does what the next step needs. */
  const isBusy = ref(false)
  const photo = shallowRef<Blob>()
  const offsets = ref(NO_OFFSETS)
  /** The machine has the pattern, takes or gives it back, and has burnt it since the step began. */
  const hasPattern = ref(false)
  const isSending = ref(false)
  const isBurnt = ref(false)
  const count = (elementId: string) => host.track('buttonClick', { elementId })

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
  // A machine that waits for its button would take no other job.
  onScopeDispose(() => hasPattern.value && void stop())
  let isFinished = false
  onScopeDispose(() => isFinished || void giveUpCalibration(machine))

  async function whileTrue(flag: typeof isBusy, task: () => Promise<unknown>): Promise<void> {
    if (flag.value) return
    flag.value = true
    try {
      await task()
    } finally {
      flag.value = false
    }
  }

  async function takePhoto(): Promise<boolean> {
    const taken = await photographPattern(machine)
    if (taken) photo.value = taken
    return !!taken
  }

  function turnTo(step: number): void {
    if (step === PATTERN) {
      hasPattern.value = false
      isBurnt.value = false
    }
    active.value = step
  }

  async function readPattern(): Promise<boolean> {
    if (!isBurnt.value) {
      host.showToast(text('please_carve_first'), 'warning')
      return false
    }
    offsets.value = NO_OFFSETS
    return takePhoto()
  }

  /** What must succeed before the step is left. */
  const leaving: Readonly<Record<number, (() => Promise<boolean>) | undefined>> = {
    [PAPER]: () => prepareForPattern(machine),
    [PATTERN]: readPattern,
    [OFFSETS]: () => applyOffsets(machine, offsets.value),
  }

  const finish = () =>
    whileTrue(isBusy, async () => {
      isFinished = await finishCalibration(machine, offsets.value)
      if (isFinished) close()
    })

  return {
    active,
    isBusy,
    photo,
    offsets,
    hasPattern,
    isSending,
    togglePattern: () =>
      whileTrue(isSending, async () => {
        if (hasPattern.value) await stop()
        else hasPattern.value = await sendPattern(machine)
      }),
    renewPhoto() {
      count('calibrateRefresh')
      return whileTrue(isBusy, takePhoto)
    },
    back: () =>
      whileTrue(isBusy, async () => {
        if (active.value !== OFFSETS || (await clearOffsets(machine))) turnTo(active.value - 1)
      }),
    next() {
      if (active.value === last) return finish()
      if (active.value === SPOTS) count('notOverLapped')
      return whileTrue(isBusy, async () => {
        if ((await leaving[active.value]?.()) ?? true) turnTo(active.value + 1)
      })
    },
    /** The spots lie upon each other: there is nothing to be aligned. */
    finishEarly() {
      count('overLapped')
      return finish()
    },
  }
}
