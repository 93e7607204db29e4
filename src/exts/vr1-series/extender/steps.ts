import { PROCESSING_MODE } from '@lathmere/common'
import {
  awaitErrand,
  changeSetting,
  connected,
  giveUpErrand,
  hasProgram,
  isFraming,
  isWorking,
  PROGRAM,
  type WizardStep,
} from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { computed, onScopeDispose, ref } from 'vue'
import { jobless } from '../../vr/checks'
import type { Vr1 } from '../info'
import { FIGURE } from './figure'
import { EXTENDER_PICTURES } from './pictures'

const extenderSteps = (onPad: boolean): readonly WizardStep[] => [
  {
    name: 'device.laser_extend.counterpoint',
    picture: EXTENDER_PICTURES.align,
    summary: 'device.laser_extend.initial_install_summary',
    lines: [
      'device.laser_extend.initial_install_step_1',
      'device.laser_extend.initial_install_step_2',
      'device.laser_extend.initial_install_step_3',
    ],
  },
  {
    name: 'device.laser_extend.pre_lock',
    picture: EXTENDER_PICTURES.fix,
    summary: 'device.laser_extend.lock_screw_summary',
    lines: ['device.laser_extend.lock_screw_step_1', 'device.laser_extend.lock_screw_step_2'],
  },
  {
    name: 'device.laser_extend.calibrate',
    picture: EXTENDER_PICTURES.lineUp,
    summary: 'device.laser_extend.projection_summary',
    lines: ['device.laser_extend.projection_step_1', 'device.laser_extend.projection_step_2'],
  },
  {
    name: 'device.laser_extend.completion',
    picture: EXTENDER_PICTURES.ready,
    summary: 'device.laser_extend.complete_calibration_summary',
    lines: [
      'device.laser_extend.complete_calibration_step_1',
      ...(onPad ? [] : ['device.laser_extend.complete_calibration_step_2']),
    ],
  },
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
    return changeSetting(machine, 'device.laser_extend.extend_install_calibration', send, [connected, jobless])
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
    // After a reload the machine may still project what it was given before. What others have begun since goes on.
    if (hasProgram(machine) || (hasBegun && !isWorking(machine) && !isFraming(machine))) void stop()
  })
  return { steps, active, next, isLast: computed(() => active.value === steps.length - 1) }
}
