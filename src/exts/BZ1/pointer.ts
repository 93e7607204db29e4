import { pointerLines } from './commands'
import { pointingOf } from './head'
import { notePointing } from './head-moves'
import type { Bz1 } from './info'
import type { Bz1Session } from './session'

/** Notes what the light points at, before another one may be lit. It stays that until the user moves the head. */
export function keepPointing(machine: Bz1): void {
  const { info } = machine
  // What was noted before, and still counts, keeps the light by which it was shown.
  if (pointingOf(info) === info) notePointing(machine)
}

/** Shows the head's place by the red cross or by the weak beam. */
export async function choosePointer({ machine, calls }: Bz1Session, gMode: number): Promise<void> {
  if (gMode !== machine.info.gMode) keepPointing(machine)
  await calls.say({ text: pointerLines(gMode) })
  machine.update({ gMode })
}
