import { WalkBorder } from '@lathmere/common'
import {
  followFrame,
  isFramingFromHere,
  makeFrame,
  prepareJob,
  stopFraming,
  type Design,
  type FrameSettings,
  type Job,
  type Machine,
  type Reactions,
} from '@lathmere/framework'
import type { Vr } from './info'

const idsOf = ({ elements }: Job) => elements.flatMap(({ items }) => items.map(({ id }) => id))

/** Along the outer edge of the design, or around its box. */
export async function traceOutline(machine: Machine, job: Job, settings: FrameSettings, signal: AbortSignal) {
  const path = settings.mode === WalkBorder.OUTLINE ? await machine.app.editor.outline(idsOf(job)) : ''
  return makeFrame(machine, job, { ...settings, ...(path && { path }) }, signal)
}

const isBurntIn =
  ({ displays }: Design) =>
  ({ id }: { readonly id: string }) =>
    !displays.get(id)?.processIgnore

/** A machine that frames shows these elements from now on. */
async function traceElements(machine: Vr<any, any>, ids: readonly string[]): Promise<void> {
  const { app } = machine
  if (!ids.length) return
  await followFrame(machine, async (signal) => {
    const design = await app.page('frame', ids)
    const isBurnt = isBurntIn(design)
    if (!ids.some((id) => isBurnt({ id }))) return undefined
    // Elements beside the work area are not handed out at all.
    if (design.items.some(isBurnt)) return prepareJob(machine, design, 'frame', signal)
    app.showToast('device.process.element_out_zoom')
    return undefined
  })
}

/** A machine that frames shows all of the page from now on; one with nothing to show ends its frame. */
async function tracePage(machine: Vr<any, any>): Promise<void> {
  const { app, driver } = machine
  const { mode } = app.editor.page
  // The frame of another mode is ended anyway.
  if (driver?.traced && driver.traced.mode !== mode) return
  await followFrame(machine, async (signal) => {
    const design = await app.page('frame', app.editor.elementIds)
    try {
      if (design.items.some(isBurntIn(design))) return await prepareJob(machine, design, 'frame', signal)
    } catch (error) {
      signal.throwIfAborted()
      app.log.info('the page is not framed', error)
    }
    if (isFramingFromHere(machine)) await stopFraming(machine)
    return undefined
  })
}

/** Reactions of a machine whose frame follows the design, but in modes in which it is traced only once. */
export const frameReactions = (isTracedOnce: (mode: string) => boolean): Reactions<Vr<any, any>> => {
  const follows = ({ app }: Vr<any, any>) => !isTracedOnce(app.editor.page.mode)
  return {
    selected: (machine, ids) => (follows(machine) ? traceElements(machine, ids) : undefined),
    redrawn: (machine) => (follows(machine) ? tracePage(machine) : undefined),
  }
}

/** The user has chosen another way, power or speed of framing: a machine that frames takes them over. */
export const retraceFrame = (machine: Vr<any, any>): Promise<void> =>
  followFrame(machine, async () => machine.driver?.traced)
