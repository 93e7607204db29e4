import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Rect } from '@/geometry'
import type { App } from '../machine/app'
import type { Machine } from '../machine/machine'
import type { MachineInfo } from '../machine/model'
import { fitCylinder } from '../surface/cylinder'
import { columnsText, type ProbePoint } from '../surface/probe-grid'
import type { Page } from './job'

/** A surface as its machine has measured it. It is kept with the page, for each mode. */
export interface MeasuredSurface {
  /** Serial number of that machine: another one has other measures. */
  readonly snCode: string
  /** Area of the bed that was measured (mm). */
  readonly area: Rect
  readonly points: readonly ProbePoint[]
  /** Smoothing of the surface, from 1 to 5. */
  readonly smoothness: number
  readonly tension: number
  /** The design keeps its length around a piece also where that is thinner. */
  readonly useSameArc?: boolean
}

/** Modes in which the beam follows a measured surface. */
export const isCurved = (mode: string): boolean =>
  mode === MODE.CURVE_PROCESS || mode === MODE.LASER_CYLINDER_CURVED_SURFACE

export function surfaceOf({ snCode }: MachineInfo, { mode, customData }: Page): MeasuredSurface | undefined {
  const surface = customData?.surfaces?.[mode]
  return surface?.snCode === snCode ? surface : undefined
}

/** A fine grid through the measured points, by x and then by y. */
export async function surfaceText(
  { kit }: Pick<App, 'kit'>,
  { points, smoothness, tension }: Pick<MeasuredSurface, 'points' | 'smoothness' | 'tension'>,
): Promise<string> {
  const size = smoothness * 20
  const request = { measureJson: columnsText(points), divX: size, divY: size, tension: tension / 10 }
  const reply = await kit.qcmHandle('GenSurfaceSync', request)
  if (!reply?.ResultJson) throw new Error('no surface was found in the measured points')
  return reply.ResultJson
}

/** Puts the page's surface beside the elements of its job, where the kit looks for it. */
export async function addSurface({ app, info }: Machine, page: Page, folder: string): Promise<void> {
  const surface = isCurved(page.mode) && surfaceOf(info, page)
  if (!surface) return
  if (page.mode === MODE.CURVE_PROCESS) await app.files.write(`${folder}surface.txt`, await surfaceText(app, surface))
  else await fitCylinder(app, folder, surface.points)
}
