import { pointerLines } from './commands'
import { pointingOf } from './head'
import { notePointing } from './head-moves'
import type { Bz1Session } from './session'

/**
 * Shows the head's place by the red cross or by the weak beam. What the other one has pointed at stays that, until the
 * user moves the head.
 */
export async function choosePointer({ machine, calls }: Bz1Session, gMode: number): Promise<void> {
  const { info } = machine
  // What was noted before, and still counts, keeps the light by which it was shown.
  if (gMode !== info.gMode && pointingOf(info) === info) notePointing(machine)
  await calls.say({ text: pointerLines(gMode) })
  machine.update({ gMode })
}
