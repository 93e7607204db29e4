import { pointerLines } from './commands'
import { keepPointing } from './head-moves'
import type { Bz1Session } from './session'

/** Shows the head's place by the red cross or by the weak beam. */
export async function choosePointer({ machine, calls }: Bz1Session, gMode: number): Promise<void> {
  if (gMode !== machine.info.gMode) keepPointing(machine)
  await calls.say({ text: pointerLines(gMode) })
  machine.update({ gMode })
}
