import type { Link } from '@lathmere/framework'
import { traceFrame } from './framing'
import { moveHead } from './head-moves'
import type { Tk, TkDriver } from './info'
import { WAITING } from './job-stream'
import { locateBy, noteLightOff, readPointer, setLight } from './light-spot'
import { onCable } from './on-cable'
import { overNetwork } from './over-network'
import { readLine, speakFor } from './reports'
import { sendProgram } from './sending'
import type { TkSession, TkSpeech } from './session'
import { SilentMachine } from './silent-machine'
import { readState } from './state'
import { stopWaitingJob, stopWork } from './stopping'

function openSession(machine: Tk, link: Link, speech: TkSpeech): TkSession {
  const way = (link.kind === 'WIFI' ? overNetwork : onCable)(machine, link, speech)
  const session: TkSession = {
    machine,
    link,
    speech,
    way,
    read: (line) => readLine(session, line),
    flags: { stopRequested: false, errorSeen: false, isStreaming: false },
    hasMoved: false,
    mayBeLit: false,
  }
  if (way.isSilent) session.silent = new SilentMachine(way.isIdle, (isIdle) => speakFor(session, isIdle), link.closed)
  link.closed.addEventListener('abort', () => noteLightOff(machine))
  return session
}

export function connect(machine: Tk, link: Link, speech: TkSpeech): TkDriver {
  const session = openSession(machine, link, speech)
  const { way, read } = session
  return {
    read,
    readState: () => readState(session),
    isIdle: way.isIdle,

    send: (job, run, transfer) => sendProgram(session, job, run, transfer),
    frame: (program, job) => traceFrame(session, program, job),
    stop: () => stopWork(session),
    errandEnds: { [WAITING]: () => stopWaitingJob(session) },

    move: (request) => moveHead(session, request),
    setLight: (isOn, percent) => setLight(session, isOn, percent),
    locateBy: (gMode) => locateBy(session, gMode),
    readPointer: () => readPointer(session),
    ...way.driver,
  }
}
