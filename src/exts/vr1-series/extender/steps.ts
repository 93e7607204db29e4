import { PROCESSING_MODE } from '@lathmere/common'
import {
  awaitErrand,
  changeSetting,
  connected,
  giveUpErrand,
  isFraming,
  PROGRAM,
  type WizardStep,
} from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { computed, onScopeDispose, ref } from 'vue'
import { jobless } from '../../vr/checks'
import type { Vr1 } from '../info'
import { FIGURE } from './figure'
import { EXTENDER_PICTURES } from './pictures'

const text = (name: string) => `device.laser_extend.${name}`
const step = (name: string, about: string, picture: string, lines: number): WizardStep => ({
  name: text(name),
  picture,
  summary: text(`${about}_summary`),
  lines: Array.from({ length: lines }, (_, i) => text(`${about}_step_${i + 1}`)),
})

const extenderSteps = (onPad: boolean): readonly WizardStep[] => [
  step('counterpoint', 'initial_install', EXTENDER_PICTURES.align, 3),
  step('pre_lock', 'lock_screw', EXTENDER_PICTURES.fix, 2),
  step('calibrate', 'projection', EXTENDER_PICTURES.lineUp, 2),
  step('completion', 'complete_calibration', EXTENDER_PICTURES.ready, onPad ? 1 : 2),
]

/** Move of the platform along the whole extender. */
const TRAVEL = { action: 'goTo', f: 9600, u: -400, stopFirst: 1 }

/** Tasks of the machine when a step begins, by the step's index. */
const ACTIONS: Readonly<Record<number, ({ driver }: Vr1) => Promise<unknown>>> = {
  2: ({ driver }) => driver!.trace(FIGURE, PROCESSING_MODE.LASER_EXTENDER),
  3: ({ driver }) => driver!.movePlatform(TRAVEL),
}

/** Leads through the installation. Whatever the machine has begun for it ends with the calling scope. */
export function useExtenderSteps(machine: Vr1, finish: () => void) {
  const steps = extenderSteps(isPad())
  const active = ref(0)
  let hasBegun = false
  let isOver = false
  const stop = () => changeSetting(machine, 'stop', async () => machine.driver?.stop(), [])

  async function begin(index: number): Promise<boolean> {
    const action = ACTIONS[index]
    if (!action) return true
    const send = async () => {
      // The machine goes on with it when its link was lost for a moment.
      awaitErrand(machine, PROGRAM)
      try {
        await action(machine)
        hasBegun = true
        // The user has left before the machine had it all.
        if (isOver) await stop()
      } catch (error) {
        if (!isOver) throw error
      }
    }
    return changeSetting(machine, text('extend_install_calibration'), send, [connected, jobless])
  }

  /** The next step is shown at once; a machine that refuses its part brings the user back. */
  async function next(): Promise<void> {
    const from = active.value
    if (from === steps.length - 1) return finish()
    active.value = from + 1
    if (!(await begin(from + 1))) active.value = Math.min(active.value, from)
  }

  onScopeDispose(() => {
    isOver = true
    giveUpErrand(machine, PROGRAM)
    // After a reload the machine may still project what it was given before.
    if (hasBegun || isFraming(machine)) void stop()
  })
  return { steps, active, next, isLast: computed(() => active.value === steps.length - 1) }
}
