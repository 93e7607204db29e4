import { DIRECTION, PROCESSING_MODE, sleep } from '@lathmere/common'
import { LOCATE_MODE, type Page } from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { isFromOrigin, pageOf, type MoveRequest } from './info'
import { restoreLight, setLight } from './light-spot'
import { jogLines, originLines, typeCommand } from './motion'
import type { TkSession } from './session'
import { WORD } from './words'

/** Milliseconds for a move of which older firmware does not say when it is over. */
const SILENT_MOVE = 3000

/** Moves the head, and ends when the machine says that it has arrived. */
export async function moveHead(session: TkSession, request: MoveRequest): Promise<void> {
  session.flags.errorSeen = false
  session.hasMoved = true
  const { machine, speech } = session
  const { direction, signal, page = pageOf(machine), ...way } = request
  if (direction === DIRECTION.CENTER) return moveToOrigin(session, page, signal)
  const { model, info } = machine
  const isLit = info.gMode === LOCATE_MODE.LOW_LIGHT
  const lines = jogLines({
    direction,
    distance: way.distance ?? 20,
    moveSpeed: way.moveSpeed ?? 50,
    area: model.area(info, page),
    isRotary: page.mode === PROCESSING_MODE.LASER_CYLINDER,
    typeCommand: typeCommand(page, speech.process),
    isCrossOn: !isLit,
    lightPower: isLit && info.light ? info.light : undefined,
  })
  return runMove(session, lines, WORD.IDLE, signal)
}

async function moveToOrigin(session: TkSession, page: Page, signal?: AbortSignal): Promise<void> {
  const { machine, speech } = session
  const { model, info } = machine
  const area = model.area(info, page)
  machine.update({ backToOrigin: true })
  try {
    await runMove(session, originLines(area), WORD.HOME, signal)
    await (speech.staysDark ? setLight(session, false) : restoreLight(session))
  } finally {
    machine.update({ backToOrigin: false })
  }
}

/** Has the machine carry out a move, and waits for the word that tells of its end. */
async function runMove(session: TkSession, lines: string, answer: string, signal?: AbortSignal): Promise<void> {
  const { machine, link, way, speech, silent } = session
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

/** Sends the head to where the job starts. On phones the user has sent it there himself, and has seen it arrive. */
export async function goToStart(session: TkSession, page: Page, signal?: AbortSignal): Promise<void> {
  if (!isPad() || !isFromOrigin(page.form)) return
  await moveHead(session, { direction: DIRECTION.CENTER, page, signal })
  signal?.throwIfAborted()
}
