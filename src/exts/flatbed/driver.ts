/*
 * Builds a flatbed's driver around one session, which holds the HTTP calls, the course of the job
 * and the count of reported states. Words that the machine says by itself enter through read, the
 * answer to a question through readState, and both change that session. Sending, stopping and
 * watching after an alarm therefore work on the same state.
 */
import type { Calls, Link } from '@lathmere/framework'
import type { HTTP } from './http-api'
import type { Flatbed, FlatbedDriver } from './info'
import { readWord } from './reports'
import { handOver, sendJob } from './sending'
import { openSession, type FlatbedSpeech } from './session'
import { readState } from './state'
import { pauseWork, stopWork } from './stopping'

/** Requests that change the machine's settings, by their names in its info. */
const SETTERS: Readonly<Record<string, (calls: Calls<typeof HTTP>, value: unknown) => Promise<unknown>>> = {
  purifierCheck: (calls, isOn) => calls.setPurifierCheck({ params: { action: isOn ? 'enable' : 'disable' } }),
  purifierTimeout: (calls, timeout) => calls.setPurifierTimeout({ params: { timeout } }),
  laserPower: (calls, power) => calls.setLaserPower({ params: { power } }),
}

export function connect(machine: Flatbed, link: Link, speech: FlatbedSpeech): FlatbedDriver {
  const session = openSession(machine, link, speech)
  const { calls } = session
  return {
    read: (line) => readWord(session, line),
    readState: () => readState(session),
    // Asks the machine anew on each call; when the request fails, this rejects instead of
    // answering false.
    isFree: async () => speech.isFree(await calls.status()),

    send: (job, run, transfer) => sendJob(session, job, run, transfer),
    handOver: (upload) => handOver(session, upload),
    stop: () => stopWork(session),
    pause: () => pauseWork(session),

    async photo(request) {
      const photo = (await calls.photo(request)) as Blob
      return { photo, grid: await calls.grid(request) }
    },
    async measure({ x, y, width, height }) {
      // The place goes out as one text: x 10, y 20, width 5 and height 6 become "10,20,5,6".
      const thickness = await calls.thickness({ params: { focus: [x, y, width, height].join() } })
      machine.app.log.info('the machine has measured', thickness)
      return thickness
    },

    rename: (name) => calls.rename({ data: `"${name}"` }),
    async configure(values) {
      // One after the other: when a value is refused, those before it stay set and those after it
      // are not sent. Each name must be a key of SETTERS.
      for (const [name, value] of Object.entries(values)) await SETTERS[name](calls, value)
    },
    listNetworks: calls.listNetworks,
    readLog: () => calls.log() as Promise<ArrayBuffer>,
  }
}
