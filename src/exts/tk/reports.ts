import { PROCESSING_EVENT } from '@lathmere/common'
import { forgetErrand, forgetProgram, forgetWaitingJob, type Alarm, type Status } from '@lathmere/framework'
import { stopFrame } from './framing'
import { WAITING } from './job-stream'
import { noteLightOff, quenchLeftLight } from './light-spot'
import { inBackground, type TkSession } from './session'
import { stopJobInBackground, stopWork } from './stopping'
import { readStatusWord, settledState, WORD, type StatusEffect } from './words'

const { BEFORE_START, START_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT
const ENDS: readonly (Status | undefined)[] = [FINISH_PROCESS, CANCEL_PROCESS]

const EFFECTS: Record<StatusEffect, (session: TkSession, alarm?: Alarm) => void> = {
  streamJob,
  noteCancel: ({ machine }) => machine.update({ hasFrameTip: false }),
  lightOff: ({ machine }) => noteLightOff(machine),
  tellLightOff: quenchLeftLight,
  stopSending: stopJobInBackground,
  noteFault(session, alarm) {
    if (!alarm) return
    const { machine } = session
    machine.alarms.raise(alarm)
    machine.update({ isLowLight: false })
    inBackground(session, stopFrame(session))
  },
  // Nothing moves on without the key, so the tip has no more to say.
  noteEnd({ machine, speech }) {
    if (speech.needsKey && !machine.info.isUsbKeyLock) machine.update({ hasFrameTip: false })
  },
}

/** Takes a line that the machine has sent by itself. */
export function readLine(session: TkSession, line: string): void {
  const { machine, way, speech } = session
  const word = line.replace(/[\r\n]/g, '')
  const { isFraming, status: currentStatus } = machine.info
  // A job from the machine's own card ends the moves from here, and the light with them.
  if (word === WORD.WORKING_OFFLINE) session.hasMoved = false
  const scene = { isSerial: way.isSerial, isFraming, isJogging: session.hasMoved, currentStatus }
  const outcome = readStatusWord(word, session.flags, scene)
  session.flags = outcome.flags
  for (const effect of outcome.effects) EFFECTS[effect](session, outcome.error)
  if (outcome.state === START_PROCESS && !isFraming) session.mayBeLit = true
  if (outcome.state) machine.update({ status: settledState(outcome.state, session.flags) })
  if (isFraming && ENDS.includes(outcome.state)) {
    // What works from now on is no frame. The light stays as the user has left it, unless the frame was cancelled there.
    session.hasMoved = word !== WORD.CANCELLED
    machine.update({ isFraming: false })
    // The frame before may have ended in the same state, which tells nothing new then.
    forgetProgram(machine)
  }
  if (currentStatus === BEFORE_START && machine.info.status !== BEFORE_START) {
    // Whoever has cancelled the job at the machine may start another one there, which must not be ended for this one.
    forgetErrand(machine, WAITING)
    forgetWaitingJob(machine)
  }
  if (speech.needsKey) readKeyWord(session, word)
}

function readKeyWord(session: TkSession, word: string): void {
  const { machine, flags } = session
  if (word === WORD.KEY_IN) {
    machine.update({ isUsbKeyLock: true })
    if (!machine.info.isLowLight) quenchLeftLight(session)
  } else if (word === WORD.KEY_OUT) {
    machine.update({ isUsbKeyLock: false })
    noteLightOff(machine)
  } else if (word === WORD.KEY_MISSING) {
    flags.errorSeen = true
    machine.app.showToast('device.process.no_key_lock', 'warning')
    stopJobInBackground(session)
  }
}

/** Gives the machine the program that it waits for. If that fails, it would wait for ever. */
function streamJob(session: TkSession): void {
  const { app } = session.machine
  session.way.stream?.().catch((error) => {
    app.log.error('the job was not streamed', error)
    app.showToast('device.process.gcode_upload_fail', 'error')
    stopWork(session).catch((reason) => app.log.error('the machine was not stopped', reason))
  })
}

/** Says in a silent machine's place that it is idle or works. It is busy with a frame only on request. */
export function speakFor({ machine, read }: TkSession, isIdle: boolean): void {
  if (isIdle) read(WORD.IDLE)
  else if (!machine.info.isFraming) read(WORD.WORKING)
}
