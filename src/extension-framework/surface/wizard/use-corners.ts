import { computed, ref, shallowRef } from 'vue'
import { Refused } from '../../checks/checks'
import type { Machine } from '../../machine/machine'
import { MachineSilent } from '../measuring-run'
import { isShort, rectBetween, type Corner } from '../probe-grid'
import type { SurfaceTask } from '../surface-model'

interface MarkedCorner {
  readonly corner?: Corner
  readonly hasFailed?: boolean
}
const UNMARKED: readonly MarkedCorner[] = [{}, {}]

/** The area between the corners, by what lies there, and by where the head was. */
function areaBetween([a, b]: readonly MarkedCorner[]) {
  if (!a.corner || !b.corner) return undefined
  return { place: rectBetween(a.corner.place, b.corner.place), heads: rectBetween(a.corner.head, b.corner.head) }
}

/** Tells why the head does not move or measure. */
function explain({ app }: Machine, error: unknown): void {
  if (error instanceof Refused) return
  app.log.warn('the head does not measure', error)
  if (error instanceof MachineSilent) app.showToast('device.measure.measure_fail_disconnect', 'error')
}

/** The user brings the head to two opposite corners of the area, and marks them. */
export function useCorners({ machine, measurement, kind }: SurfaceTask) {
  const { app } = machine
  const corners = shallowRef(UNMARKED)
  /** Millimetres that the head moves with one press. */
  const distance = ref(50)
  const isMoving = ref(false)
  /** Index of the corner that is being measured. */
  const marking = ref<number>()
  const isBusy = computed(() => isMoving.value || marking.value !== undefined)

  const area = computed(() => areaBetween(corners.value))
  const isTooSmall = computed(() => !!area.value && [area.value.place.width, area.value.place.height].some(isShort))

  async function drive(go: () => Promise<unknown>) {
    if (isBusy.value) return
    isMoving.value = true
    try {
      if ((await go()) === true) app.showToast('device.measure.measure_max_distance', 'warning')
    } catch (error) {
      explain(machine, error)
    } finally {
      isMoving.value = false
    }
  }

  async function mark(index: number) {
    if (isBusy.value) return
    marking.value = index
    try {
      const corner = await measurement.mark()
      corners.value = corners.value.with(index, { corner, hasFailed: !corner })
      if (corner) app.showToast('v2_2.marked_successfully', 'success')
      else app.showToast('v2_2.change_mark_point', 'warning')
      const result = corner ? 'success' : 'fail'
      app.track('operationResult', { name: `${kind}Marker`, type: `point${index + 1}`, result })
    } catch (error) {
      explain(machine, error)
    } finally {
      marking.value = undefined
    }
  }

  return {
    corners,
    distance,
    isBusy,
    marking,
    area,
    isTooSmall,
    mark,
    jog: (direction: string) => drive(() => measurement.jog(direction, distance.value)),
    driveHome: () => drive(() => measurement.driveHome().then(() => undefined)),
    forget: () => {
      corners.value = UNMARKED
    },
  }
}
