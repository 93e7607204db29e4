import { DIRECTION, PROCESSING_EVENT, PROCESSING_MODE, sleep } from '@lathmere/common'
import {
  awaitsButton,
  forgetErrand,
  forgetWaitingJob,
  LOCATE_MODE,
  noteErrand,
  rotateMultipleOf,
  sendFirmware,
  speaks,
  type Driver,
  type Job,
  type Link,
  type Page,
  type Program,
  type Run,
  type Status,
  type Transfer,
} from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { CABLE, HTTP } from './calls'
import { hasRedDot, isFromOrigin, pageOf, type Tk, type TkInfo } from './info'
import { framingLine, jogLines, lowLightCommand, originLines, tenths } from './motion'
import type { LowLightEntry, TkProcessSettings } from './process-settings'
import { SilentMachine } from './silent-machine'
import { readStatusWord, settledState, WORD, type StatusEffect, type StatusFlags } from './status'

export interface MoveRequest {
  direction: string
  /** Millimetres. */
  distance?: number
  /** The speed in mm/s. */
  moveSpeed?: number
  signal?: AbortSignal
}

export interface TkDriver extends Driver {
  isIdle(): Promise<boolean>
  /** Jobs that come over the network are kept on a card. */
  hasCard(): Promise<boolean>
  /** Moves the head, and ends when the machine says that it has arrived. */
  move(request: MoveRequest): Promise<void>
  setLight(isOn: boolean, percent?: number): Promise<void>
  locateBy(gMode: number): Promise<void>
  /** A setting by its command: over the network the value follows at once, on the cable after a blank. */
  set(command: string, value: string): Promise<unknown>
}

/** What is one model's own in the way it is spoken to. */
export interface TkSpeech {
  process: TkProcessSettings
  /** Milliseconds that a frame may take to arrive; there is no limit without it. */
  frameLimit?: number
  /** Fires only with its safety key. */
  needsKey?: boolean
  /** Says when its head has arrived. */
  confirmsMoves?(info: TkInfo): boolean
  /** Homing switches the light spot off, and off it stays. */
  staysDark?: boolean
  /** Reads what else is to be known when it is connected. */
  readState?(machine: Tk, driver: TkDriver): Promise<unknown>
}

/** Older firmware does not say when the head has arrived. */
const SILENT_MOVE = 3000
const FIRST_LIGHT = 3
/** On a cable the page itself hands the program over: a job that waits for the button can't outlive it. */
const WAITING = 'waiting'

const lightEntry = (
  { lowLightPower }: TkProcessSettings,
  { power }: Pick<TkInfo, 'power'>,
): LowLightEntry | undefined => lowLightPower[String(power)]

/** Percent, as the user has left it; strong heads need little to be seen. */
export const lightPowerOf = (process: TkProcessSettings, info: Pick<TkInfo, 'power' | 'lightPower'>): number =>
  info.lightPower ?? lightEntry(process, info)?.value ?? FIRST_LIGHT

/** What the head's own scale makes of a setting in percent. */
export const headPower = (process: TkProcessSettings, info: Pick<TkInfo, 'power'>, percent: number): number =>
  lightEntry(process, info)?.formula?.(percent) ?? percent

/** Tells the machine whether the second axis turns a cylinder. */
export const typeCommand = (page: Page, process: TkProcessSettings): string =>
  page.mode === PROCESSING_MODE.LASER_CYLINDER
    ? `M102 S${rotateMultipleOf(page, process.buildParams.rollerMultiple)}`
    : 'M101'

/**
 * On pads the page sends the head to its origin. Where nobody knows when it is there, the user looks, and lets the frame
 * begin by a button of its notice.
 */
export const framesByHand = ({ confirmsMoves }: TkSpeech, info: TkInfo, { form }: Page): boolean =>
  isPad() && isFromOrigin(form) && confirmsMoves?.(info) === false && !info.isFraming

const { BEFORE_START, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
const ENDS: readonly (Status | undefined)[] = [FINISH_PROCESS, CANCEL_PROCESS]

/** The ways to the machine differ in these. */
interface Way {
  isSerial: boolean
  /** The machine says nothing by itself, and is asked instead. */
  isSilent: boolean
  isIdle(): Promise<boolean>
  hasKey(): Promise<boolean>
  say(text: string): Promise<unknown>
  run(lines: string): Promise<unknown>
  trace(program: string): Promise<unknown>
  /** The words for the end and for the light, which differ by the way there. */
  END: string
  QUIT_LIGHT: string
  endJob(): Promise<unknown>
  /** The machine asks for the program that it was told of. */
  stream?(): void
}

/** What is the same on both ways. */
function common(machine: Tk, link: Link, speech: TkSpeech, way: Way) {
  const { host } = machine
  const { process, needsKey } = speech
  let flags: StatusFlags = { stopRequested: false, errorSeen: false, isStreaming: false }
  /** Whether the head has moved since the last job. */
  let hasMoved = false
  const silent = way.isSilent ? new SilentMachine(way.isIdle, speakFor, link.closed) : undefined

  const inBackground = (task: Promise<unknown>) =>
    void task.catch((error) => host.log.error('the machine did not answer', error))

  async function setLight(isOn: boolean, percent = lightPowerOf(process, machine.info)): Promise<void> {
    const power = tenths(headPower(process, machine.info, percent))
    await way.say(way.QUIT_LIGHT)
    await way.say(lowLightCommand(isOn, power))
    machine.update({ isLowLight: isOn, light: isOn ? power : 0 })
  }
  const restoreLight = () => setLight(machine.info.isLowLight)
  const noteLightOff = () => machine.update({ isLowLight: false, light: 0 })
  link.closed.addEventListener('abort', noteLightOff)
  const tellLightOff = () => way.say(hasRedDot(machine.info) && !way.isSerial ? 'M9S0 N0' : lowLightCommand(false, 0))

  async function endFrame(): Promise<void> {
    machine.update({ hasFrameTip: false })
    await way.say(way.END)
    await restoreLight()
  }

  /** The state is "cancelled" at once; whoever sees it must learn when the machine may still work. */
  async function endJob(): Promise<void> {
    flags.isStreaming = false
    const ended = way.endJob()
    read(WORD.STOPPED)
    await ended
  }

  const endJobInBackground = () =>
    void endJob().catch((error) => {
      host.log.error('the machine was not stopped', error)
      host.showToast('device.process.cancel_not_confirmed', 'error')
    })

  const EFFECTS: Record<StatusEffect, (alarm?: Parameters<Tk['alarms']['raise']>[0]) => void> = {
    streamJob: () => way.stream?.(),
    noteCancel: () => machine.update({ hasFrameTip: false }),
    lightOff: noteLightOff,
    tellLightOff: () => inBackground(tellLightOff()),
    stopSending: endJobInBackground,
    noteFault(alarm) {
      if (!alarm) return
      machine.alarms.raise(alarm)
      machine.update({ isLowLight: false })
      inBackground(endFrame())
    },
    // Nothing moves on without the key, so the tip has no more to say.
    noteEnd: () =>
      needsKey && machine.info.isFraming && !machine.info.isUsbKeyLock && machine.update({ hasFrameTip: false }),
  }

  function read(line: string): void {
    const word = line.replace(/[\r\n]/g, '')
    const { isFraming, status: currentStatus } = machine.info
    const scene = { isSerial: way.isSerial, isFraming, isJogging: hasMoved, currentStatus }
    const outcome = readStatusWord(word, flags, scene)
    flags = outcome.flags
    for (const effect of outcome.effects) EFFECTS[effect](outcome.error)
    if (outcome.state) machine.update({ status: settledState(outcome.state, flags) })
    if (isFraming && ENDS.includes(outcome.state)) {
      // What works from now on is no frame. The light stays as the user has left it, unless the frame was cancelled there.
      hasMoved = word !== WORD.CANCELLED
      machine.update({ isFraming: false })
    }
    if (currentStatus === BEFORE_START && machine.info.status !== BEFORE_START) {
      // Whoever has cancelled the job at the machine may start another one there, which must not be ended for this one.
      forgetErrand(machine, WAITING)
      forgetWaitingJob(machine)
    }
    if (needsKey) readKeyWord(word)
  }

  /** A silent machine can't say it, and is busy with a frame only on request. */
  function speakFor(isIdle: boolean): void {
    if (isIdle) read(WORD.IDLE)
    else if (!machine.info.isFraming) read(WORD.WORKING)
  }

  function readKeyWord(word: string): void {
    if (word === WORD.KEY_IN) machine.update({ isUsbKeyLock: true })
    else if (word === WORD.KEY_OUT) {
      machine.update({ isUsbKeyLock: false })
      noteLightOff()
    } else if (word === WORD.KEY_MISSING) {
      flags.errorSeen = true
      host.showToast('device.process.no_key_lock', 'warning')
      endJobInBackground()
    }
  }

  async function send(lines: string, answer: string, signal?: AbortSignal): Promise<void> {
    if (silent) return silent.move(() => way.run(lines), signal)
    if (speech.confirmsMoves && !speech.confirmsMoves(machine.info)) {
      await way.run(lines)
      return sleep(SILENT_MOVE)
    }
    // A quick machine has answered by the time the request is over.
    const arrival = link.next(answer, signal)
    arrival.catch(() => undefined)
    await Promise.all([way.run(lines), arrival])
  }

  async function move({ direction, distance = 20, moveSpeed = 50, signal }: MoveRequest): Promise<void> {
    const { model, info } = machine
    flags.errorSeen = false
    hasMoved = true
    const page = pageOf(machine)
    const area = model.area(info, page)
    if (direction !== DIRECTION.CENTER) {
      const isRotary = page.mode === PROCESSING_MODE.LASER_CYLINDER
      const isLit = info.gMode === LOCATE_MODE.LOW_LIGHT
      const about = { direction, distance, moveSpeed, area, isRotary, typeCommand: typeCommand(page, process) }
      const lightPower = isLit && info.light ? info.light : undefined
      return send(jogLines({ ...about, isCrossOn: !isLit, lightPower }), WORD.IDLE, signal)
    }
    machine.update({ backToOrigin: true })
    try {
      await send(originLines(area), WORD.HOME, signal)
      await (speech.staysDark ? setLight(false) : restoreLight())
    } finally {
      machine.update({ backToOrigin: false })
    }
  }

  /** On phones the user has sent the head there himself, and has seen it arrive. */
  async function goToOrigin({ form }: Job, signal?: AbortSignal): Promise<void> {
    if (!isPad() || !isFromOrigin(form)) return
    await move({ direction: DIRECTION.CENTER, signal })
    signal?.throwIfAborted()
  }

  function begin(isFraming: boolean): void {
    hasMoved = false
    if (silent) silent.wasIdle = true
    machine.update({ isFraming, hasFrameTip: isFraming })
  }

  return {
    read,
    endJob,
    endFrame,
    setLight,
    isIdle: way.isIdle,
    async readState() {
      const { info } = machine
      machine.update({ lightPower: lightPowerOf(process, info) })
      if (needsKey) machine.update({ isUsbKeyLock: await way.hasKey() })
      // A machine says only that it is busy; how its job was left stands in the list of jobs. The machine is asked last:
      // a job that ends meanwhile must not seem to go on for ever.
      const job = await host.tasks.running(info.snCode)
      const isIdle = await way.isIdle()
      if (silent) silent.wasIdle = isIdle
      if (isIdle) {
        if (hasRedDot(info)) await way.say('M97 S0')
        await tellLightOff()
        noteLightOff()
        // It is idle, too, while a job waits on its card.
        if (awaitsButton(machine)) read(WORD.PREPARED)
        return
      }
      read(job?.currentStatus === PROCESSING_EVENT.PAUSE_PROCESS ? WORD.PAUSED : WORD.WORKING_OFFLINE)
    },
    stop: () => (machine.info.isFraming ? endFrame() : endJob()),
    move,
    async beginJob(job: Job, signal: AbortSignal): Promise<void> {
      await goToOrigin(job, signal)
      begin(false)
    },
    async frame({ name }: Program, job: Job): Promise<void> {
      const isByHand = framesByHand(speech, machine.info, job)
      const isThere = isByHand && machine.info.hasFrameTip
      machine.update({ hasFrameTip: true })
      try {
        if (!isThere) await goToOrigin(job)
        if (isByHand && !isThere) return
        begin(true)
        await way.trace(await host.files.readText(job.folder + name))
      } catch (error) {
        machine.update({ hasFrameTip: false })
        throw error
      }
    },
    async locateBy(gMode: number): Promise<void> {
      if (gMode === LOCATE_MODE.LOW_LIGHT) await way.say('M97 S1')
      else {
        await way.say('M97 S0')
        if (hasRedDot(machine.info)) await tellLightOff()
        else await setLight(false)
      }
      machine.update({ gMode, frame: { ...machine.info.frame, power: undefined } })
    },
  }
}

export function overNetwork(machine: Tk, link: Link, speech: TkSpeech): TkDriver {
  const calls = link.calls(HTTP)
  const say = (cmd: string) => calls.say({ params: { cmd } })
  const {
    beginJob,
    endJob: _endJob,
    endFrame: _endFrame,
    ...driver
  } = common(machine, link, speech, {
    isSerial: false,
    isSilent: !speaks(machine.model.traits, machine.info.version),
    isIdle: calls.isIdle,
    hasKey: calls.hasKey,
    say,
    END: 'M108',
    QUIT_LIGHT: 'M112 N0',
    run: (lines) => calls.run({ data: lines }),
    async trace(data) {
      if (!(await calls.frame({ data, ...(speech.frameLimit && { timeout: speech.frameLimit }) })))
        throw new Error('the machine refused to frame')
    },
    endJob: () => Promise.all([calls.say({ params: { cmd: 'M108 \n' }, timeout: 5000 }), calls.stop()]),
  })
  return {
    ...driver,
    hasCard: calls.hasCard,
    pause: calls.pause,
    readVersion: calls.version,
    rename: (name) => calls.rename({ params: { name } }),
    set: (command, value) => say(command + value),
    async send(job: Job, { programs: [{ name }] }: Run, transfer: Transfer) {
      const { folder, around } = job
      await beginJob(job, transfer.signal)
      const reply = await link.upload(folder + name, transfer, { url: '/cnc/data?filetype=1', around })
      if ((reply?.result ?? reply?.data?.result) !== 'ok') throw new Error('the machine refused the job')
      driver.read(WORD.PREPARED)
    },
    firmware: calls,
  }
}

export function onCable(machine: Tk, link: Link, speech: TkSpeech): TkDriver {
  const { host } = machine
  const calls = link.calls(CABLE)
  const say = (text: string) => calls.say({ text })
  /** The program that follows when the user has pressed the button; only the last one may. */
  let next: { path: string; around?: Job['around'] } | undefined
  let streaming = new AbortController()
  let stream: Promise<unknown> = Promise.resolve()

  const { beginJob, endJob, endFrame, ...driver } = common(machine, link, speech, {
    isSerial: true,
    isSilent: false,
    isIdle: calls.isIdle,
    hasKey: calls.hasKey,
    say,
    run: say,
    async trace(program) {
      await say('M8 N13 \n')
      await say(framingLine(program))
    },
    END: 'M108 \n',
    QUIT_LIGHT: 'M112 N0 \n',
    async endJob() {
      forgetErrand(machine, WAITING)
      next = undefined
      streaming.abort()
      await stream.catch(() => undefined)
      if (speech.needsKey) await say('M8 N1 \n')
      await say('M108 \n')
    },
    stream() {
      if (!next) return
      forgetErrand(machine, WAITING)
      const { path, around } = next
      streaming = new AbortController()
      const { signal } = streaming
      stream = link.upload(path, { signal, onProgress: () => undefined }, { around })
      stream.catch((error) => {
        if (signal.aborted || link.closed.aborted) return
        // The machine waits for a program that does not come.
        host.log.error('the job was not streamed', error)
        host.showToast('device.process.gcode_upload_fail', 'error')
        stop().catch((reason) => host.log.error('the machine was not stopped', reason))
      })
    },
  })

  async function stop(): Promise<void> {
    if (machine.info.isFraming) return endFrame()
    await endJob()
    await say('M8 N1 \n')
  }

  return {
    ...driver,
    stop,
    errandEnds: { [WAITING]: stop },
    hasCard: async () => true,
    pause: () => say('M22 S1'),
    rename: (name) => say(`M100 ${JSON.stringify(name)}`),
    set: (command, value) => say(`${command} ${value.trim()}`),
    listNetworks: calls.networks,
    async send(job: Job, { programs: [{ name }] }: Run, { signal }: Transfer) {
      const { folder, around } = job
      await beginJob(job, signal)
      next = { path: folder + name, around }
      noteErrand(machine, WAITING)
      try {
        const answer = link.next('M8 N11', signal)
        answer.catch(() => undefined)
        await Promise.all([say('M8 N11 \n').then(() => driver.read(WORD.PREPARED)), answer])
      } catch (error) {
        if (!link.closed.aborted) {
          forgetErrand(machine, WAITING)
          driver.read(WORD.STOPPED)
        }
        throw error
      }
    },
    install: ({ files: [{ path, fileSize }] }, transfer) =>
      sendFirmware(fileSize, transfer, ({ onUploadProgress }) =>
        link.flash!(path, fileSize, (loaded) => onUploadProgress({ loaded })),
      ),
  }
}
