import { PROCESSING_EVENT } from '@lathmere/common'
import type { Status } from '@lathmere/framework'
import type { Nl3 } from './info'

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
const { FRAME_READY, FRAME_WORKING, IDLE } = PROCESSING_EVENT

/** The machine reports a round of a frame like a job. */
const STATES: Readonly<Record<string, Status | undefined>> = {
  [BEFORE_START]: FRAME_READY,
  [START_PROCESS]: FRAME_WORKING,
  [PAUSE_PROCESS]: FRAME_READY,
}

/** The machine traces a frame once: it gets it again and again, until somebody ends that. */
export function createFrame(machine: Nl3, trace: (program: string) => Promise<unknown>, stop: () => Promise<unknown>) {
  let program: string | undefined
  /** The next round is on its way: what ends it must come after it. */
  let round: Promise<unknown> = Promise.resolve()
  /** What the machine still says of a frame that was ended is about no job. */
  let ending: 'stopping' | 'stopped' | undefined

  function forget(): void {
    program = undefined
    machine.update({ hasFrameTip: false })
  }

  function settle(): void {
    forget()
    ending = 'stopped'
    machine.update({ status: IDLE })
  }

  function showAgain(shown: string): void {
    round = trace(shown).catch((error) => {
      if (program !== shown) return
      machine.host.log.warn('the frame was not shown again', error)
      settle()
    })
  }

  return {
    forget,
    get isOn() {
      return program !== undefined
    },
    async begin(next: string): Promise<void> {
      program = next
      const begun = trace(next)
      round = begun.catch(() => undefined)
      try {
        await begun
        if (program === next) machine.update({ hasFrameTip: true })
      } catch (error) {
        if (program === next) forget()
        throw error
      }
    },
    async end(): Promise<void> {
      forget()
      ending = 'stopping'
      try {
        await round
        await stop()
      } finally {
        settle()
      }
    },
    /** Takes what the machine says of a frame; false for all that is about a job. */
    follow(word: Status): boolean {
      if (program !== undefined) {
        if (word === CANCEL_PROCESS) settle()
        else if (word === FINISH_PROCESS) showAgain(program)
        else if (STATES[word]) machine.update({ status: STATES[word] })
        return true
      }
      if (ending === 'stopping') return true
      const isItsEnd = !!ending && (word === CANCEL_PROCESS || word === FINISH_PROCESS)
      if (!isItsEnd || word === FINISH_PROCESS) ending = undefined
      return isItsEnd
    },
  }
}
