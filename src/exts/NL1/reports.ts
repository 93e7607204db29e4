import { followFrame, WITHIN_MEASURING } from './framing'
import type { Nl1Session } from './session'

/** Takes a word that the machine has said by itself. */
export function readWord(session: Nl1Session, line: string): void {
  const { machine, flatbed } = session
  const word = line.trim()
  const [, id] = /^taskId:(phone_NL1_.*)/.exec(word) ?? []
  if (id) machine.update({ taskId: id })
  if (session.isMeasuring && WITHIN_MEASURING.includes(word)) return
  if (!followFrame(session, word)) flatbed.read(line)
}
