import { shallowRef } from 'vue'
import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Point } from '@/geometry'
import { showMarks } from '../canvas/central-axis'
import { Refused, type Check } from '../checks/checks'
import type { MeasuredSurface } from '../job/surfaces'
import type { Machine } from '../machine/machine'
import type { Area } from '../machine/model'
import { messageServices } from '../messages/message-services'
import { Measurement } from './measuring-run'
import type { Corner, GridSize, SurfacePoint } from './probe-grid'

export interface SurfaceLimits {
  readonly most: GridSize
  /** Number of columns and rows that are recommended beyond what the area needs. */
  readonly spare?: number
  /** Heights that can be right, if not all are. */
  readonly heights?: readonly [lowest: number, highest: number]
  /** The part of the bed in which an area may lie, where the head reaches farther. */
  readonly within?: Area
}

/** Gauge by which a model's machines measure the surface of what lies on their bed. They get one call at a time. */
export interface SurfaceGauge<M extends Machine = Machine> {
  /** The checks before the machine does anything for it. */
  readonly checks: readonly Check<M>[]
  limits(info: M['info'], mode: string): SurfaceLimits
  /** The user is about to bring the head to the corners of the area. */
  open?(machine: M): Promise<unknown>
  /** Answers whether the head has come to the end of what it can measure. */
  jog(machine: M, direction: string, distance: number): Promise<boolean>
  driveHome(machine: M): Promise<unknown>
  /** Measures the place to which the user has brought the head. */
  probeCorner(machine: M): Promise<Corner>
  /** Gets the machine ready for the points that follow. */
  begin(machine: M, signal: AbortSignal): Promise<unknown>
  /** Drives the head there and measures. Requests that can't be taken back may outlast the signal. */
  probe(machine: M, head: Point, signal: AbortSignal): Promise<SurfacePoint>
  /** Leaves the machine as it was before; `first` is the first point of a run, if there was one. */
  end(machine: M, first?: Point): Promise<unknown>
}

export interface SurfaceTask {
  readonly machine: Machine
  readonly measurement: Measurement
  /** A surface that is there already is looked at. */
  readonly isPreview: boolean
  /** The name under which the maker counts what users do. */
  readonly kind: 'surface' | 'rotationSurface'
}

const task = shallowRef<SurfaceTask>()

/** What the wizard above all pages works on. Reactive. */
export const surfaceTask = (): SurfaceTask | undefined => task.value

function openWizard(machine: Machine, measurement: Measurement, isPreview: boolean): void {
  const kind = machine.app.editor.page.mode === MODE.CURVE_PROCESS ? 'surface' : 'rotationSurface'
  // The hint of the mode has been followed.
  messageServices.closeKeepAlive?.()
  task.value = { machine, measurement, isPreview, kind }
}

/** Opens the wizard, as soon as the machine is ready. */
export async function measureSurface(machine: Machine): Promise<void> {
  const measurement = new Measurement(machine)
  try {
    await measurement.open()
    openWizard(machine, measurement, false)
  } catch (error) {
    void measurement.close()
    if (error instanceof Refused) return
    machine.app.log.error('no surface can be measured', error)
    machine.app.showToast('device.measure.measure_fail', 'error')
  }
}

export const previewSurface = (machine: Machine): void => openWizard(machine, new Measurement(machine), true)

/** The machine ends what it is doing, and goes home. */
export function closeSurface(): void {
  void task.value?.measurement.close()
  task.value = undefined
}

/** Keeps a surface with the open page and its mode; without one the page forgets that which it had. */
export function keepSurface(machine: Machine, surface?: MeasuredSurface): void {
  const { editor } = machine.app
  const { mode, customData } = editor.page
  editor.keepWithPage({ surfaces: { ...customData?.surfaces, [mode]: surface } })
  showMarks(machine, editor.page)
}

/** The work may be moved, or another one laid in, while the page is in a mode that needs no surface. */
export function forgetSurfaces({ app: { editor } }: Machine): void {
  if (editor.page.customData?.surfaces) editor.keepWithPage({ surfaces: undefined })
}
