/*
 * Runs the measuring of a grid of points and keeps what the wizard shows of it. `spread` lays out
 * the points, `measure` has them all measured, and `measureAgain` only the chosen ones of a kept
 * surface; both go through `run`, which follows the states and stores the result. A surface is
 * kept only when the whole run succeeds, since a failure throws before that.
 */
import { ref, shallowRef } from 'vue'
import type { Rect } from '@/geometry'
import { Refused } from '../../checks/checks'
import { surfaceOf, type MeasuredSurface } from '../../job/surfaces'
import { MachineSilent, PointFailed, type PointState } from '../measuring-run'
import { probeGrid, type GridSize, type ProbePoint } from '../probe-grid'
import { closeSurface, keepSurface, surfaceTask, type SurfaceTask } from '../surface-model'

/** Smoothing of a surface until the user changes it (1 to 5). */
const SMOOTHING = { smoothness: 3, tension: 3 }

/** Nothing more is said to somebody who has closed the wizard, or knows already. */
function isSettled({ machine: { app }, measurement, kind }: SurfaceTask, error: unknown): boolean {
  // Closing the wizard aborts the run, and its error arrives here when the task is gone or is
  // another one.
  if (surfaceTask()?.measurement !== measurement || error instanceof Refused) return true
  app.log.warn('the surface was not measured', error)
  app.track('operationResult', { name: `densityMeasure_${kind}`, result: 'fail' })
  return false
}

/** The points of the area, and how far the machine is with them. */
export function usePoints(task: SurfaceTask, goTo: (step: 'corners' | 'preview') => void) {
  const { machine, measurement, kind } = task
  const { app, info } = machine
  const points = shallowRef<readonly ProbePoint[]>([])
  const states = shallowRef<readonly (PointState | undefined)[]>([])
  const isRunning = ref(false)
  const hasFailed = ref(false)
  let heads: Rect

  // The first call has to give the area. Later calls may change the size alone, over the area used
  // last.
  function spread(size: GridSize, over = heads) {
    heads = over
    hasFailed.value = false
    points.value = probeGrid(heads, size)
    states.value = []
  }

  async function run(list: readonly ProbePoint[], store: (measured: readonly ProbePoint[]) => MeasuredSurface) {
    isRunning.value = true
    points.value = list
    states.value = []
    const onState = (index: number, state: PointState) => {
      // A shallow ref notices only a new array, not a change within one.
      const next = [...states.value]
      next[index] = state
      states.value = next
    }
    try {
      // The surface is stored before the step changes, so the preview finds it with the page.
      keepSurface(machine, store(await measurement.measure(list, onState)))
      app.track('operationResult', { name: `densityMeasure_${kind}`, result: 'success' })
      goTo('preview')
    } finally {
      isRunning.value = false
    }
  }

  async function measure(area: Rect) {
    // Read before the long wait, so the surface carries the value from the start of the run.
    const { snCode } = info
    try {
      await run(points.value, (measured) => ({ snCode, area, points: measured, ...SMOOTHING }))
    } catch (error) {
      if (isSettled(task, error)) return
      if (error instanceof PointFailed) {
        // The step stays open. The points still have no places, so another try measures them all.
        hasFailed.value = true
        return
      }
      const isSilent = error instanceof MachineSilent
      app.showToast(isSilent ? 'device.measure.measure_fail_disconnect' : 'device.measure.measure_fail', 'error')
      if (isSilent) closeSurface()
      else goTo('corners')
    }
  }

  /** Measures some points of a surface anew. When one fails, the surface stays as it was. */
  async function measureAgain(chosen: readonly number[]) {
    const surface = surfaceOf(info, app.editor.page)!
    // The run skips points that have a place. With 9 points and 4 chosen, only index 4 is probed;
    // the others come back unchanged and in order.
    const list = surface.points.map((point, index) => (chosen.includes(index) ? { ...point, place: undefined } : point))
    try {
      await run(list, (measured) => ({ ...surface, points: measured, ...SMOOTHING }))
    } catch (error) {
      if (!isSettled(task, error)) app.showToast('device.measure.measure_fail', 'error')
      // Also after a failure: the kept surface was not touched and can be shown again.
      goTo('preview')
    }
  }

  return { points, states, isRunning, hasFailed, spread, measure, measureAgain }
}
