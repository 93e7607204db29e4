import type { IncomingMessage } from 'node:http'
import { answerRoutes, type Route } from '../envelope'
import { readText } from '../http'
import { besideSearches, onOrOff, readRecord, systemRoutes, takeJob } from '../system-api'
import { MarkingDelays } from './marking-delays'
import type { Frame, VrMachine } from './vr-machine'

/** The HTTP interface of the first generation. */
export function createVr1HttpApi(machine: VrMachine) {
  const delays = new MarkingDelays()

  async function readFrame(request: IncomingMessage, query: URLSearchParams): Promise<Frame> {
    const platformFeed = Number(query.get('uMoveSpeed'))
    return {
      text: await readText(request),
      kind: query.get('gcodeType') ?? machine.frame?.kind ?? 'frame',
      isLooped: query.get('loopPrint') === '1',
      ...(platformFeed && { platformSpeed: platformFeed / 60 }),
    }
  }

  async function moveHead(request: IncomingMessage) {
    const { action, z, Z = z, F = 300, autoHome, switch: source } = await readRecord(request)
    if (action === 'has_homed') return { state: machine.isHomed }
    if (action === 'coord') return { value: machine.height.place }
    if (action === 'light_source') return void (machine.lightSource = source)
    if (action === 'stop') return machine.height.stop()
    return action === 'goTo' && machine.moveHeight(Number(Z), Number(F), !!autoHome)
  }

  async function moveExtender(request: IncomingMessage) {
    const { action, u, f } = await readRecord(request)
    return action === 'goTo' && machine.platform.goTo(Number(u), Number(f))
  }

  function stop() {
    machine.stop()
    machine.platform.stop()
    return {}
  }

  const routes: Record<string, Route> = {
    ...systemRoutes(machine),
    'GET /cnc/status': () => machine.status,
    async 'POST /peripheral/motion_control'(request) {
      return delays.obey((await readRecord(request)) as any)
    },
    'GET /peripheral/ext_purifier': () => {
      const exist = machine.hasPurifier
      const isOn = exist && machine.activity === 'job'
      return { exist, state: isOn ? 'on' : 'off', power: isOn ? 60 : 0, current: isOn ? 2.4 : 0 }
    },
    'GET /peripheral/gap': () => onOrOff(machine.isLidOpen),
    'GET /peripheral/machine_lock': () => onOrOff(machine.hasKey),
    async 'POST /processing/upload'(request, query) {
      if (query.get('gcodeType') === 'processing') return takeJob(machine, request, query)
      return machine.takeFrame(await readFrame(request, query), query.get('operate') === 'upload')
    },
    'POST /processing/replace': async (request, query) => machine.replaceFrame(await readFrame(request, query)),
    'GET /processing/stop': stop,
    'POST /processing/stop': stop,
    'POST /focus/control': moveHead,
    'POST /extender/control': moveExtender,
  }

  return besideSearches(machine, answerRoutes(routes))
}
