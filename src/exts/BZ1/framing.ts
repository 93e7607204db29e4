import type { Job, Program } from '@lathmere/framework'
import { upload } from './sending'
import type { Bz1Session } from './session'

/** Sends a frame, which the machine traces once its button is pressed. */
export async function sendFrame(session: Bz1Session, { name }: Program, { folder }: Job): Promise<void> {
  const { machine, link, calls } = session
  await upload(session, folder + name, 'frame.gcode', { signal: link.closed, onProgress: () => undefined })
  await calls.hasFile({ text: 'S0' })
  await calls.frame({ text: 'S0' })
  machine.update({ hasFrameTip: true })
}
