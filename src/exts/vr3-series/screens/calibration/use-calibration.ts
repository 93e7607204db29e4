import { onScopeDispose, ref, shallowRef } from 'vue'
import type { Vr3 } from '../../info'
import {
  applyOffsets,
  clearOffsets,
  finishCalibration,
  giveUpCalibration,
  photographPattern,
  prepareForPattern,
  type Offsets,
} from '../../offset-calibration'
import { OFFSETS_STEP, PAPER_STEP, PATTERN_STEP, SPOTS_STEP } from './steps'
import { usePattern, whileTrue } from './use-pattern'

const NOWHERE = { x: 0, y: 0 }
const NO_OFFSETS: Offsets = { blue: NOWHERE, red: NOWHERE }

/** Leads through the calibration: what the machine does when the user goes on, and what it has told meanwhile. */
export function useCalibration(machine: Vr3, last: number, close: () => void) {
  const { app } = machine
  const active = ref(PAPER_STEP)
  /** Whether the machine does what the next step needs. */
  const isBusy = ref(false)
  const photo = shallowRef<Blob>()
  const offsets = ref(NO_OFFSETS)
  const { isBurnt, forgetPattern, takePatternBack, ...pattern } = usePattern(machine)
  const count = (elementId: string) => app.track('buttonClick', { elementId })

  // However the wizard is left: what its user has begun to finish holds, and all else is taken back.
  let finishing = Promise.resolve(false)
  onScopeDispose(async () => {
    if (await finishing) return
    await takePatternBack()
    await giveUpCalibration(machine)
  })

  async function takePhoto(): Promise<boolean> {
    const taken = await photographPattern(machine)
    if (taken) photo.value = taken
    return !!taken
  }

  async function readPattern(): Promise<boolean> {
    if (!isBurnt.value) {
      app.showToast('device.qx402.red_blue_text.please_carve_first', 'warning')
      return false
    }
    offsets.value = NO_OFFSETS
    return takePhoto()
  }

  /** Tasks that must succeed before their step is left. */
  const leaving: Readonly<Record<number, (() => Promise<boolean>) | undefined>> = {
    [PAPER_STEP]: () => prepareForPattern(machine),
    [PATTERN_STEP]: readPattern,
    [OFFSETS_STEP]: () => applyOffsets(machine, offsets.value),
  }

  function turnTo(step: number): void {
    if (step === PATTERN_STEP) forgetPattern()
    active.value = step
  }

  const finish = () =>
    whileTrue(isBusy, async () => {
      finishing = finishCalibration(machine, offsets.value)
      if (await finishing) close()
    })

  return {
    ...pattern,
    active,
    isBusy,
    photo,
    offsets,
    renewPhoto() {
      count('calibrateRefresh')
      return whileTrue(isBusy, takePhoto)
    },
    back: () =>
      whileTrue(isBusy, async () => {
        if (active.value !== OFFSETS_STEP || (await clearOffsets(machine))) turnTo(active.value - 1)
      }),
    next() {
      if (active.value === last) return finish()
      if (active.value === SPOTS_STEP) count('notOverLapped')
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
