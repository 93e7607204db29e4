/*
 * Builds the network's way of talking to a machine, where a job is uploaded whole instead of being
 * streamed on request. The WAITING errand spans the time between upload and start: send notes it
 * first, then checks the reply and whether work has already begun. A refusal, an early start or
 * endJob clears it.
 */
import { PROCESSING_EVENT } from '@lathmere/common'
import { awaitErrand, forgetErrand, noteErrand, speaks, type Link } from '@lathmere/framework'
import { HTTP } from './calls'
import type { Tk } from './info'
import { WAITING } from './job-stream'
import type { TkSpeech, Way } from './session'
import { WORD } from './words'

/** The way to a machine over the network. */
export function overNetwork(machine: Tk, link: Link, { frameLimit }: TkSpeech): Way {
  const calls = link.calls(HTTP)
  const say = (cmd: string) => calls.say({ params: { cmd } })
  /** The button may be pressed before the machine's answer to the upload is here. */
  async function hasBegun(): Promise<boolean> {
    // The machine is asked only if the last known status already says that it works. A failed
    // request counts as idle, so the job is then treated as not begun.
    if (machine.info.status !== PROCESSING_EVENT.START_PROCESS) return false
    return !(await calls.isIdle().catch(() => true))
  }
  return {
    isSerial: false,
    isSilent: !speaks(machine.model.traits, machine.info.version),
    commands: { end: 'M108', quitLight: 'M112 N0' },
    isIdle: () => calls.isIdle(),
    hasKey: () => calls.hasKey(),
    readPointer: () => calls.pointer(),
    say,
    run: (lines) => calls.run({ data: lines }),
    async trace(data) {
      // A frameLimit of 0 or none adds no timeout of its own.
      if (!(await calls.frame({ data, ...(frameLimit && { timeout: frameLimit }) })))
        throw new Error('the machine refused to frame')
    },
    async send(path, around, transfer, read) {
      noteErrand(machine, WAITING)
      const reply = await link
        .upload(path, transfer, { url: '/cnc/data?filetype=1', around })
        .catch(async (error: unknown) => {
          // Only its answer may be lost. It is idle, too, while a job waits.
          if (!transfer.signal.aborted && (await calls.isIdle())) read(WORD.PREPARED)
          // The error is passed on even when the job was found waiting, so the caller still sees a
          // failed upload.
          throw error
        })
      // The result may stand at the top of the reply or under data; a reply without one counts as
      // a refusal.
      if ((reply?.result ?? reply?.data?.result) !== 'ok') {
        forgetErrand(machine, WAITING)
        throw new Error('the machine refused the job')
      }
      // A job that already runs must not be reported as prepared, so this returns before that word
      // is read.
      if (await hasBegun()) return forgetErrand(machine, WAITING)
      read(WORD.PREPARED)
      awaitErrand(machine, WAITING)
    },
    async endJob() {
      // Both requests go out together, and the errand is forgotten only once both have succeeded.
      await Promise.all([calls.say({ params: { cmd: 'M108 \n' }, timeout: 5000 }), calls.stop()])
      forgetErrand(machine, WAITING)
    },
    driver: {
      hasCard: () => calls.hasCard(),
      pause: () => calls.pause(),
      readFlameAlarm: () => calls.flameAlarm(),
      rename: (name) => calls.rename({ params: { name } }),
      // Command and value are joined as they are, so any space between them must come with the
      // value.
      set: (command, value) => say(command + value),
      readVersion: () => calls.version(),
      firmware: calls,
    },
  }
}
