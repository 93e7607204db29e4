import { PROCESSING_EVENT, PROCESSING_MODE, sleep } from '@lathmere/common'
import {
  accessoriesOf,
  clockText,
  fieldsOf,
  isFraming,
  isWorking,
  noteErrand,
  PROGRAM,
  readReport,
  sendJob,
  type Job,
  type Link,
  type Program,
  type Report,
  type Run,
  type Status,
  type Transfer,
} from '@lathmere/framework'
import { askDelays, changeDelays } from '../vr/light'
import { nextState, stateOf } from '../vr/words'
import { usesAttachment } from './config'
import { beltMultiple, beltRate } from './conveyor'
import { readLid } from './enclosure'
import { ALARMS, faultOf, isAlarming, nameOf } from './errors'
import { firmwareCalls } from './firmware'
import { endSearch } from './focus'
import { brightnessOf, followHead, onReport } from './head'
import { watchHead } from './head-watch'
import { HTTP, JOB_ADDRESS, PROGRAM_ADDRESS } from './http-api'
import { ERRANDS, type Vr3, type Vr3Driver, type Vr3Info } from './info'
import { followHeight, forgetHeight, noteHeight, restoreHeight } from './job-height'
import { packJob } from './package'
import { askForLostJob, recordFlame } from './safety'

const { IDLE, SLEEP, AUTOFOCUS, MEASURE } = PROCESSING_EVENT
const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
const PURIFIER = 'purifier_gd330'

/** What the machine is busy with besides jobs and frames. */
const OWN_STATES: Readonly<Record<string, Status | undefined>> = {
  P_SLEEP: SLEEP,
  P_AUTOFOCUS: AUTOFOCUS,
  P_MEASURE: MEASURE,
  FOCUS_STARTED: AUTOFOCUS,
  FOCUS_STOPED: IDLE,
  FOCUS_FINISHED: IDLE,
  MEASURE_START: MEASURE,
  MEASURE_FINISHED: IDLE,
}

/** Reports by which the head tells how it goes, and how long it may take for that. */
const FOCUSED = 'STATUS_CONTROLLER.FOCUS_FINISHED'
const HOMED = 'LASER_HEAD.MODE_CHANGE'
const FOCUS_LIMIT = 60_000
const HOMING_LIMIT = 40_000
/** Milliseconds in which a pointing beam has settled. */
const SETTLING = 300

/** What a report tells besides the state of a job or of a frame. */
function factsOf({ module, type, info }: Report): Partial<Vr3Info> {
  const record = typeof info === 'string' ? {} : info
  if (module === 'CAMERA' && record.globalOffsetZ) return { globalOffsetZ: Number(record.globalOffsetZ) || 0 }
  if (info === PURIFIER) return { purifierExist: type === 'CONNECT' }
  if (module === 'MACHINE_LOCK') return { hasKey: type === 'CLOSE' }
  if (module === 'LASER_HEAD' && typeof record.z === 'number') return { z: record.z }
  if (module === 'CONVEYOR' && type === 'U_RATE') return { ConveyorURate: beltRate(info) }
  if (module === 'CONVEYOR' && type === 'U_ANGLE') return { ConveyorAngleCompensate: Number(info) || 0 }
  const isTask = module === 'STATUS_CONTROLLER' && type === 'MODE_CHANGE' && typeof record.taskId === 'string'
  return isTask ? { taskId: record.taskId as string } : {}
}

function stateAfter(status: Status, report: Report): Status | undefined {
  const { module, type, info } = report
  if (module !== 'STATUS_CONTROLLER') return undefined
  if (type !== 'MODE_CHANGE') return OWN_STATES[type] ?? nextState(status, report)
  const mode = typeof info === 'string' ? info : info.mode
  if (mode === 'P_SLEEP') return SLEEP
  const wasResting = status === SLEEP || status === AUTOFOCUS || status === MEASURE
  return wasResting && mode === 'P_IDLE' ? IDLE : undefined
}

const SETTING_TEXTS: Readonly<Record<string, ((value: number) => string) | undefined>> = {
  ConveyorURate: (rate) => String(beltMultiple(rate)),
  ConveyorAngleCompensate: String,
}
/** Settings as the machine keeps them. */
const written = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, SETTING_TEXTS[name]?.(value) ?? value]))

export function connect(machine: Vr3, link: Link): Vr3Driver {
  const { host } = machine
  const calls = link.calls(HTTP)
  const accessories = accessoriesOf(machine, link)
  /** What the machine traces, where it is known. */
  let traced: Job | undefined
  /** Counts what the machine has said by itself: an answer to a question must not undo what came after the question. */
  let reports = 0

  const head = watchHead(link.closed)

  function noteFault(report: Report): void {
    const fault = faultOf(report)
    const { faults } = machine.info
    if (fault && !faults.includes(fault)) machine.update({ faults: [...faults, fault] })
  }

  function read(line: string): void {
    const report = readReport(line)
    if (!report) return
    const { status } = machine.info
    machine.update(report.module === 'GAP' ? readLid(machine.info, report) : factsOf(report))
    if (report.module === 'LASER_HEAD' && status === BEFORE_START) followHeight(machine)
    const next = stateAfter(status, report)
    if (next) {
      reports++
      machine.update({ status: next })
      if (next === FINISH_PROCESS) forgetHeight(machine)
      if (next === CANCEL_PROCESS)
        restoreHeight(machine, calls, true).catch((error) => host.log.warn('the height was not restored', error))
    }
    noteFault(report)
    const isOpened = report.module !== 'MACHINE_LOCK' || report.type === 'OPEN'
    if (isOpened && isAlarming(report, status === START_PROCESS, isWorking(machine) || isFraming(machine))) {
      machine.alarms.report(nameOf(report), ALARMS)
      if (report.module === 'FIRE_RECOGNITION') void recordFlame(machine, calls, report)
    }
    if (report.module === 'MACHINE_LOCK' && report.type === 'CLOSE') machine.alarms.withdraw(report.module)
    head.read(report)
    onReport(machine, report)
    const { type, info } = report
    if (typeof info === 'string') accessories.read({ type, info })
  }

  async function readState(): Promise<void> {
    const before = reports
    const [status, settings, parts, delays, isCut] = await Promise.all([
      calls.status(),
      calls.getConfigs(),
      calls.parts(),
      askDelays(machine, calls),
      calls.hasLostJob().catch(() => false),
    ])
    // The machine does not go on before both light sources meet.
    const hasLostJob = isCut && settings.secondOffsetFlag !== false
    const state = hasLostJob ? PAUSE_PROCESS : (OWN_STATES[status.mode] ?? stateOf(status))
    const packages = [{ contentId: machine.model.firmwareContentId!, contentVersion: machine.info.version }]
    const known = { ...settings, ...parts, delays, hasLostJob, openSensors: undefined, packages }
    machine.update({ faults: [], ...known, ...(before === reports && { status: state }) })
  }

  /** A belt is traced in a way of its own; what turns or is fed is traced once. */
  const aboutFrame = (mode: string) => ({
    gcodeType: mode === PROCESSING_MODE.CONVEYOR_EXTENSION ? 'frameExt' : 'frame',
    loopPrint: usesAttachment(mode) ? '0' : '1',
  })

  const setFillLight = (value: number) =>
    calls.setLight({ data: { type: 'fill_light', param: { action: 'set_bri', idx: 0, value } } })

  async function wakeUp(): Promise<void> {
    if (machine.info.status === SLEEP) await calls.switchMode({ data: { mode: 'P_IDLE' } })
  }

  /** Darkens the bed, as the spot is seen in the dark only, or lights it again. */
  const prepareForSpot = (isSpot: boolean) =>
    Promise.all(
      [
        calls.setExposure({ data: { value: isSpot ? 10 : 0 } }),
        setFillLight(isSpot ? 0 : (machine.info.fillLightBrightness ?? 0)),
        calls.setLight({ data: { type: 'ir_led', param: { action: isSpot ? 'off' : 'on', index: 0 } } }),
      ].map((change) => change.catch((error) => host.log.warn('a light was not set', error))),
    )

  return {
    read,
    readState,
    accessories,
    async stop() {
      const { status } = machine.info
      if (status !== AUTOFOCUS && status !== MEASURE) return calls.stop()
      await calls.stopHead()
      await calls.switchMode({ data: { mode: 'P_IDLE' } })
    },
    pause: () => calls.pause(),
    secondsUsed: () => calls.secondsUsed(),
    readLog: () => calls.log(),
    listNetworks: () => calls.listNetworks(),
    readVersion: async () => (await calls.about()).version,
    firmware: firmwareCalls(calls),
    keepJob: (filename) => calls.keepJob({ data: { filename } }),
    rename: (deviceName) => calls.changeMachine({ data: { deviceName } }),
    configure: (values) => calls.setConfigs({ data: { kv: written(values) } }),
    setDelays: (type, params) => changeDelays(machine, calls, type, params),
    switchMode: (mode) => calls.switchMode({ data: { mode } }),
    async startSearch() {
      // An enclosed machine would look for the surface by itself, too.
      if (machine.info.lidSensors) await calls.setConfigs({ data: { kv: { halfAutoFocus: false } } })
      await calls.switchMode({ data: { mode: 'P_AUTOFOCUS' } })
    },
    stopHead: () => calls.stopHead(),
    height: () => calls.height(),
    unlessStopped: head.unlessStopped,
    async moveHead({ z, F, isHoming, near }) {
      const isThere = ({ info }: Report) => near === undefined || Math.abs(Number(fieldsOf(info).z) - z) <= near
      const send = (place: object) => () => calls.moveHead({ data: { stopFirst: 1, F, ...place } })
      if (isHoming) await head.untilReported(HOMED, HOMING_LIMIT, send({ autoHome: 1, Z: z }), isThere)
      else await head.unlessStopped(() => head.untilReported(FOCUSED, FOCUS_LIMIT, send({ z })))
    },
    async photo(request) {
      await wakeUp()
      await calls.setExposure()
      return calls.photo(request)
    },
    async spotPhoto() {
      await wakeUp()
      await prepareForSpot(true)
      try {
        return await calls.photo({})
      } finally {
        await prepareForSpot(false)
      }
    },
    photoGrid: (name) => calls.photoGrid({ params: { filename: `${name}.json` } }),
    async setFillLight(percent) {
      const fillLightBrightness = brightnessOf(percent)
      await calls.setConfigs({ data: { kv: { fillLightBrightness } } })
      await setFillLight(fillLightBrightness)
      machine.update({ fillLightBrightness })
    },
    async pointAt({ x, y }) {
      for (const cmd of [`G0X${x}Y${y}F60000`, `M3S${machine.info.focusPower}`]) {
        await calls.command({ data: { cmd } })
        await sleep(SETTLING)
      }
    },
    errandEnds: {
      async [ERRANDS.FOCUS]() {
        await endSearch(machine)
        await calls.switchMode({ data: { mode: 'P_IDLE' } })
        await prepareForSpot(false)
      },
      /** The offsets from before it. */
      [ERRANDS.CALIBRATION]: (kv) => calls.setConfigs({ data: { kv } }),
    },
    async takeProgram(program) {
      noteErrand(machine, PROGRAM)
      const path = 'task/program.txt'
      await host.files.write(path, program)
      await sendJob(link, path, { signal: link.closed, onProgress() {} }, PROGRAM_ADDRESS)
      await calls.takeJob({ data: { fileType: 'txt' } })
    },
    async greet() {
      const told = await Promise.allSettled([
        calls.changeMachine({ data: { syncTime: clockText(new Date()) } }),
        calls.alarms(),
        calls.height().then((z) => machine.update({ z })),
      ])
      for (const answer of told)
        if (answer.status === 'rejected') host.log.warn('after the connection', answer.reason)
        else if (Array.isArray(answer.value)) answer.value.forEach(noteFault)
      followHead(machine)
      await Promise.all([accessories.refresh(), askForLostJob(machine, calls, link.closed)])
      await restoreHeight(machine, calls, false)
    },
    get traced() {
      return traced && !usesAttachment(traced.mode) ? traced : undefined
    },
    async frame({ name }: Program, job: Job) {
      const data = await host.files.readText(job.folder + name)
      const isFollowed = isFraming(machine) && traced?.mode === job.mode && !usesAttachment(job.mode)
      if (isFollowed) {
        await calls.storeNextFrame({ data })
        await calls.replaceFrame()
      } else {
        if (isFraming(machine)) await calls.stop()
        await calls.storeFrame({ data })
        await calls.frame({ data: aboutFrame(job.mode) })
      }
      traced = job
    },
    async send(job: Job, run: Run, transfer: Transfer) {
      if (isFraming(machine)) await calls.stop()
      const archive = await packJob(host, job, run)
      // The user can have the machine show the job's outline while it waits for its button.
      await calls.storeFrame({ data: await host.files.readText(job.folder + job.frame!.name) })
      await calls.frame({ data: { ...aboutFrame(job.mode), operate: 'upload' } })
      await sendJob(link, archive, transfer, JOB_ADDRESS)
      await noteHeight(machine, calls, job)
      await calls.takeJob({ data: { taskId: job.id } })
    },
  }
}
