import { isJobState, PROCESSING_EVENT, sleep } from '@lathmere/common'
import type { Alarm, Job, Link, Run, Transfer } from '@lathmere/framework'
import { HTTP } from './http-api'
import type { Flatbed, FlatbedDriver } from './info'
import { followWord, isFree, WORD, type Course } from './status'

/** What is one model's own in the way it is spoken to. */
export interface FlatbedSpeech {
  readonly alarms: readonly Alarm[]
  /** Whether an alarm may end its job without a word about that. */
  readonly endsJobsSilently?: boolean
  /** Something else may lie on the bed now. */
  lidClosed(machine: Flatbed): unknown
  /** Where jobs are sent, if not to the common place. */
  jobAddress?(job: Job): string
}

const UPLOAD = '/cnc/data?action=upload&zip=false&id=-1'
/** Milliseconds from one look at a machine that has raised an alarm to the next. */
const LOOKS = 2000

export function connect(
  machine: Flatbed,
  link: Link,
  { alarms, endsJobsSilently, lidClosed, jobAddress = () => UPLOAD }: FlatbedSpeech,
): FlatbedDriver {
  const { host } = machine
  const calls = link.calls(HTTP)
  let course: Course = { isWaiting: false, isCancelled: false }
  /** Counts what the machine has said by itself: an answer to a question must not undo what came after the question. */
  let words = 0
  let isWatched = false

  function read(line: string): void {
    const word = line.trim()
    const { status, ...next } = followWord(word, course)
    course = next
    if (status) {
      words++
      machine.update({ status })
    }
    if (word === WORD.LID_OPENED) machine.update({ isLidOpen: true })
    if (word === WORD.LID_CLOSED) {
      machine.update({ isLidOpen: false })
      lidClosed(machine)
    }
    if (machine.alarms.report(word, alarms) && endsJobsSilently && !isWatched) void watchJob()
  }

  /**
   * After an alarm a job may go on, rest, or be over without a word. It is over when the machine is free twice in a row:
   * if it has finished, the word for that may come a little later.
   */
  async function watchJob(): Promise<void> {
    isWatched = true
    let freeSince: number | undefined
    while (!link.closed.aborted && isJobState(machine.info.status)) {
      await sleep(LOOKS)
      const hasEnded = await calls.status().then(isFree, () => false)
      if (hasEnded && freeSince === words) machine.update({ status: PROCESSING_EVENT.CANCEL_PROCESS })
      freeSince = hasEnded ? words : undefined
    }
    isWatched = false
  }

  /** A quick machine has said the word by the time the request is over. */
  async function ask(request: () => Promise<unknown>, word: string): Promise<void> {
    const unheard = new AbortController()
    const answer = link.next(word, unheard.signal)
    answer.catch(() => undefined)
    try {
      await request()
      // A machine that had nothing to end stays silent.
      if (!isFree(await calls.status())) await answer
    } finally {
      unheard.abort()
    }
  }

  /** What it has taken waits for its button. */
  async function handOver(upload: () => Promise<unknown>): Promise<void> {
    const before = words
    await upload()
    // By now its user may have started the job, or dropped it.
    if (before === words) read(WORD.READY)
  }

  const SETTERS: Readonly<Record<string, (value: unknown) => Promise<unknown>>> = {
    purifierCheck: (isOn) => calls.setPurifierCheck({ params: { action: isOn ? 'enable' : 'disable' } }),
    purifierTimeout: (timeout) => calls.setPurifierTimeout({ params: { timeout } }),
    laserPower: (power) => calls.setLaserPower({ params: { power } }),
  }

  return {
    read,
    async readState() {
      const before = words
      const word = await calls.status()
      if (before === words) read(word)
      // The lid may have moved while nobody listened, but a job that still rests does so for the same reason.
      if (machine.info.status !== PROCESSING_EVENT.PAUSE_PROCESS) machine.update({ isLidOpen: undefined })
    },
    handOver,
    send: (job: Job, { programs: [{ name }] }: Run, transfer: Transfer) =>
      handOver(async () => {
        const reply = await link.upload(job.folder + name, transfer, { url: jobAddress(job) })
        if ((reply?.result ?? reply?.data?.result) !== 'ok') throw new Error('the machine refused the job')
      }),
    stop: () => ask(calls.stop, WORD.STOPPED),
    pause: () => ask(calls.pause, WORD.PAUSED),
    rename: (name) => calls.rename({ data: `"${name}"` }),
    async configure(values) {
      for (const [name, value] of Object.entries(values)) await SETTERS[name](value)
    },
    listNetworks: calls.listNetworks,
    readLog: () => calls.log() as Promise<ArrayBuffer>,
    isFree: async () => isFree(await calls.status()),
    async photo(request) {
      const photo = (await calls.photo(request)) as Blob
      return { photo, grid: await calls.grid(request) }
    },
    async measure({ x, y, width, height }) {
      const thickness = await calls.thickness({ params: { focus: [x, y, width, height].join() } })
      host.log.info('the machine has measured', thickness)
      return thickness
    },
  }
}
