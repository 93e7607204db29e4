/*
 * Builds the cable's way of talking to a machine, in which commands are lines of text. A job takes
 * two steps: send announces it, and stream later begins the transfer. Both use the one JobStream
 * made here, as does endJob, so send has to come first.
 */
import { forgetErrand, sendFirmware, type Link } from '@lathmere/framework'
import { CABLE } from './calls'
import type { Tk } from './info'
import { JobStream, WAITING } from './job-stream'
import { framingLine } from './motion'
import type { TkSpeech, Way } from './session'
import { WORD } from './words'

/** The way to a machine on a cable. It is told of a job first, and asks for the program when its button is pressed. */
export function onCable(machine: Tk, link: Link, { needsKey }: TkSpeech): Way {
  const calls = link.calls(CABLE)
  const say = (text: string) => calls.say({ text })
  const job = new JobStream(machine, link)
  return {
    isSerial: true,
    isSilent: false,
    commands: { end: 'M108 \n', quitLight: 'M112 N0 \n', afterStop: 'M8 N1 \n' },
    isIdle: () => calls.isIdle(),
    hasKey: () => calls.hasKey(),
    readPointer: () => calls.pointer(),
    say,
    run: say,
    async trace(program) {
      // The program follows only after this line has been sent. Its line breaks become colons:
      // "G90" and "M18" travel as "M206 : G90:M18".
      await say('M8 N13 \n')
      await say(framingLine(program))
    },
    async send(path, around, { signal }, read) {
      // Comes before the announcement, since the machine may ask for the program as soon as it
      // knows of the job.
      job.prepare({ path, around })
      try {
        // Listening starts before the command is sent, so a quick answer is not missed.
        const answer = link.next('M8 N11', signal)
        answer.catch(() => undefined)
        await Promise.all([say('M8 N11 \n').then(() => read(WORD.PREPARED)), answer])
      } catch (error) {
        // On a closed link the errand and the state are left alone; otherwise the failed job is
        // taken back. The caller gets the error either way.
        if (!link.closed.aborted) {
          forgetErrand(machine, WAITING)
          read(WORD.STOPPED)
        }
        throw error
      }
    },
    stream: () => job.begin(),
    async endJob() {
      await job.end()
      if (needsKey) await say('M8 N1 \n')
      await say('M108 \n')
    },
    driver: {
      hasCard: async () => true,
      pause: () => say('M22 S1'),
      readFlameAlarm: () => calls.flameAlarm(),
      // Quoting escapes line breaks and quotation marks, so a name cannot break up the command.
      rename: (name) => say(`M100 ${JSON.stringify(name)}`),
      set: (command, value) => say(`${command} ${value.trim()}`),
      listNetworks: () => calls.networks(),
      install: ({ files: [{ path, fileSize }] }, transfer) =>
        sendFirmware(fileSize, transfer, ({ onUploadProgress }) =>
          link.flash!(path, fileSize, (loaded) => onUploadProgress({ loaded })),
        ),
    },
  }
}
