import { WalkBorder } from '@lathmere/common'
import { followFrame, makeFrame, prepareJob, type FrameSettings, type Job, type Machine } from '@lathmere/framework'
import type { Vr } from './info'

const idsOf = ({ elements }: Job) => elements.flatMap(({ items }) => items.map(({ id }) => id))

/** Along the outer edge of the design, or around its box. */
export async function traceOutline(machine: Machine, job: Job, settings: FrameSettings, signal: AbortSignal) {
  const path = settings.mode === WalkBorder.OUTLINE ? await machine.host.editor.outline(idsOf(job)) : ''
  return makeFrame(machine, job, { ...settings, ...(path && { path }) }, signal)
}

/** A machine that frames shows these elements from now on. */
export async function traceElements(machine: Vr<any, any>, ids: readonly string[]): Promise<void> {
  const { host } = machine
  if (!ids.length) return
  await followFrame(machine, async (signal) => {
    const design = await host.page('frame', ids)
    const isBurnt = (id: string) => !design.displays.get(id)?.processIgnore
    if (!ids.some(isBurnt)) return undefined
    // Elements beside the work area are not handed out at all.
    if (design.items.some(({ id }) => isBurnt(id))) return prepareJob(machine, design, 'frame', signal)
    host.showToast('device.process.element_out_zoom')
    return undefined
  })
}

/** The user has chosen another way, power or speed of framing: a machine that frames takes them over. */
export const retraceFrame = (machine: Vr<any, any>): Promise<void> =>
  followFrame(machine, async () => machine.driver?.traced)
