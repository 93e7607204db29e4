/*
 * Builds a machine without hardware: a model with fixed answers, a driver that reports states on
 * demand, and a test application that notes what is asked of it. startMachine ties them together,
 * connects once and hands out the controls, with which a caller changes the state, ends a transfer
 * or breaks the connection. The driver and those controls share the variables of startMachine.
 */
import { ref, shallowRef } from 'vue'
import {
  createMachine,
  instanceIdOf,
  machinePictures,
  MACHINE_INFO,
  type Driver,
  type Job,
  type Link,
  type Machine,
  type Model,
  type Status,
} from '@/extension-framework'
import { createTestApp } from '@/extension-framework/machine/test-app'

/** What the page asked of the application around it. */
export const asked = shallowRef<string[]>([])
/**
 * Puts a new array in place of the old one, because a shallowRef doesn't notice a push.
 */
const ask = (what: string) => {
  asked.value = [...asked.value, what]
}

const nothing = async () => undefined
const frame = { name: 'border.txt', elements: [] }

/** A model that needs no host: its programs are there already. */
function modelOf(id: string, connect: Model['connect']): Model {
  const area = { width: 400, height: 400 }
  return {
    id,
    version: '1',
    info: MACHINE_INFO,
    modes: [],
    types: [],
    forms: {},
    elements: {},
    speeds: {},
    bed: area,
    traits: { placing: 'frame', headIsIdentity: true, silentUntil: '', signOfLife: 'ping', wifiSetup: 'text' },
    pictures: machinePictures({ label: id, accent: '#3d7bff', lights: ['white', 'green'] }),
    checks: { burn: [], frame: [], export: [], send: [], resume: [], change: [] },
    job: {
      params: () => ({}),
      around: () => ({ head: '', tail: '' }),
      element: (element) => element,
      program: async (_machine, _job, program) => program,
      frame: async () => frame,
    },
    area: () => area,
    identify: async () => ({}),
    connect,
  }
}

/** A machine that exists in the page only. It does what it is told at once, and works when someone says so. */
export async function startMachine(id: string, query: Record<string, string>) {
  // Does nothing until send puts the end of its own waiting here.
  let finishSending = () => {}
  let link = new AbortController()
  let found = 'IDLE'
  const driverOf = (machine: Machine): Driver => {
    const report = (status: string) => machine.update({ status: status as Status })
    return {
      read: report,
      readState: async () => report(found),
      isIdle: async () => !query.busy,
      async send(_job, _run, { signal, onProgress }) {
        onProgress(0.42)
        // Stays at 42 percent until finishSending is called or the signal aborts. Both ways
        // resolve, so the progress goes on to 1 after an abort too.
        await new Promise<void>((done) => {
          finishSending = done
          signal.addEventListener('abort', () => done())
        })
        onProgress(1)
      },
      async stop() {
        // The tip must be read before it is cleared: it tells a stopped frame, which goes back to
        // IDLE, from a stopped job.
        report(machine.info.hasFrameTip ? 'IDLE' : 'CANCEL_PROCESS')
        machine.update({ hasFrameTip: false })
      },
      pause: async () => report('PAUSE_PROCESS'),
      async frame() {
        machine.update({ hasFrameTip: true })
        report('FRAME_WORKING')
      },
    }
  }
  const { app } = createTestApp({
    files: { emptyAppDirSync: nothing, copy: nothing, write: nothing, exists: nothing },
    kit: { estimatedTime: async () => ({ code: 0, time: 754 }) },
    router: { currentRoute: ref({ path: '/process', name: 'process', query }), back: () => ask('back') },
    showToast: ask,
    track: (name: string, data: object) => ask(`${name} ${JSON.stringify(data)}`),
  })
  const machine = createMachine(modelOf(id, driverOf), app)
  /** Connects the machine, which is found in some state. */
  const connect = (status = 'IDLE') => {
    // Set before connecting, so that a readState during the connection already reports this
    // status. Each connection gets a fresh controller, as an aborted one can't be used again.
    found = status
    link = new AbortController()
    return machine.connect({ closed: link.signal, onLine() {} } as Partial<Link> as Link, { snCode: '1' })
  }
  await connect()
  const job: Job = {
    purpose: 'burn',
    mode: 'LASER_PLANE',
    form: {},
    folder: 'task/',
    elements: [],
    box: { left: 0, top: 0, right: 10, bottom: 10, x: 0, y: 0, width: 10, height: 10 },
    area: machine.model.bed,
    runs: [{ programs: [{ name: 'gcode.txt', elements: [] }] }],
  }
  return {
    machine,
    job,
    id: instanceIdOf(machine),
    connect,
    report: (status: string) => machine.driver!.read(status),
    // Looks the function up at the time of the call. Handing out finishSending itself would give
    // the caller the empty one from the start, as each send replaces it.
    finishSending: () => finishSending(),
    lose: () => link.abort(),
  }
}
