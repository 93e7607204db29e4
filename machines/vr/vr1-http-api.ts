/*
 * Turns HTTP requests into calls on the machine and its answers into replies, where false stands
 * for a refusal. Only the marking delays live here, one set for each interface that is created;
 * all other state belongs to the machine. Routes name the values they accept, so the handlers
 * behind them need not check those again.
 */
import { answerRoutes, isNumber, type Call, type Routes } from '../envelope'
import { readText } from '../http'
import { besideSearches, onOrOff, systemRoutes, takeJob } from '../system-api'
import { DELAY_ACTIONS, MarkingDelays } from './marking-delays'
import type { Frame, VrMachine } from './vr-machine'

const LIGHTS = ['red', 'blue']

/** The HTTP interface of the first generation. */
export function createVr1HttpApi(machine: VrMachine) {
  const delays = new MarkingDelays()

  async function readFrame({ request, query }: Call): Promise<Frame> {
    // A missing speed gives NaN, which like 0 leaves platformSpeed out; 1200 mm/min becomes 20
    // mm/s.
    const platformFeed = Number(query.uMoveSpeed)
    return {
      text: await readText(request),
      kind: query.gcodeType ?? machine.frame?.kind ?? 'frame',
      isLooped: query.loopPrint === '1',
      ...(platformFeed && { platformSpeed: platformFeed / 60 }),
    }
  }

  // Takes the height as Z or z. The route lets five actions in, so what is left at the end is
  // "goTo".
  function moveHead({ body: { action, z, Z = z, F = 300, autoHome, switch: source } }: Call) {
    if (!machine.tellsHeight && ['has_homed', 'coord'].includes(action)) return false
    if (action === 'has_homed') return { state: machine.isHomed }
    if (action === 'coord') return { value: machine.height.place }
    if (action === 'light_source') {
      if (!LIGHTS.includes(source)) return false
      machine.lightSource = source
      return undefined
    }
    if (action === 'stop') return machine.height.stop()
    return machine.moveHeight(Number(Z), Number(F), !!autoHome)
  }

  // Ends the frame or the job, and halts the platform too, which "/extender/control" moves outside
  // of any job.
  function stop() {
    machine.stop()
    machine.platform.stop()
    return {}
  }

  const routes: Routes = {
    ...systemRoutes(machine),
    'GET /cnc/status': () => machine.status,
    'POST /peripheral/motion_control': {
      body: { action: DELAY_ACTIONS, data: Array.isArray },
      answer: ({ body: { action, data } }) => delays.obey({ action, data }),
    },
    'GET /peripheral/ext_purifier': () => {
      const exist = machine.hasPurifier
      // Runs only during the job itself, not while the machine heats or frames.
      const isOn = exist && machine.activity === 'job'
      return { exist, state: isOn ? 'on' : 'off', power: isOn ? 60 : 0, current: isOn ? 2.4 : 0 }
    },
    'GET /peripheral/gap': () => onOrOff(machine.isLidOpen),
    'GET /peripheral/machine_lock': () => onOrOff(machine.hasKey),
    'POST /processing/upload': {
      query: { gcodeType: ['processing', 'frame', 'frameExt'], fileType: ['txt'] },
      async answer(call) {
        const { gcodeType, taskId, operate, autoStart, loopPrint } = call.query
        if (gcodeType === 'processing') return takeJob(machine, call.request, taskId)
        // Checked before the body is read. Any number will do for loopPrint, but only "1" repeats
        // the frame.
        if (autoStart !== '1' || !isNumber(loopPrint)) return false
        return machine.takeFrame(await readFrame(call), operate === 'upload')
      },
    },
    'POST /processing/replace': async (call) => machine.replaceFrame(await readFrame(call)),
    'GET /processing/stop': stop,
    'POST /processing/stop': stop,
    'POST /focus/control': {
      body: { action: ['has_homed', 'coord', 'light_source', 'stop', 'goTo'] },
      answer: moveHead,
    },
    'POST /extender/control': {
      body: { action: ['goTo'], u: isNumber, f: isNumber },
      answer: ({ body: { u, f } }) => machine.platform.goTo(Number(u), Number(f)),
    },
  }

  return besideSearches(machine, answerRoutes(routes))
}
