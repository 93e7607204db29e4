import { frameSettings, type FrameSettings } from '@lathmere/framework'
import { retraceFrame } from '../framing'
import type { Vr } from '../info'

/** Changes how a frame is traced; each shape has its own speed. A machine that frames follows. */
export function changeFrame(
  machine: Vr<any, any>,
  changed: Partial<FrameSettings>,
  speeds: Readonly<Record<string, number>>,
): void {
  const { mode } = changed
  const speed = mode && speeds[mode]
  machine.update({ frame: { ...frameSettings(machine), ...changed, ...(speed && { speed }) } })
  void retraceFrame(machine)
}
