import { isEqual } from 'es-toolkit'
import { computed, ref, shallowRef } from 'vue'
import type { Point } from '@/geometry'
import type { App } from '../machine/app'
import { mostPoints, refusalOf, type MarkedShape, type ShapeType } from './shapes'

/** Points become shapes, beside those that were kept before. */
export function useMarking({ showToast }: Pick<App, 'showToast'>, kept: readonly MarkedShape[]) {
  const shapes = shallowRef(kept)
  const selected = shallowRef(kept.at(-1))
  const chosen = ref<ShapeType | undefined>(kept.at(-1)?.type)
  const type = computed(() => chosen.value ?? 'RECT')
  /** The points of the shape that is being marked. */
  const points = shallowRef<readonly Point[]>([])

  /** Adds a point; one too many takes the place of the last. */
  function record(point: Point) {
    if (isEqual(point, points.value.at(-1))) return
    points.value = [...points.value.slice(0, mostPoints(type.value) - 1), point]
  }

  function endShape() {
    const marked = { type: type.value, points: points.value }
    points.value = []
    const refusal = refusalOf(marked)
    if (refusal) return showToast(refusal, 'warning')
    const shape = marked.type === 'POLYGON' ? { ...marked, points: [...marked.points, marked.points[0]] } : marked
    shapes.value = [...shapes.value, shape]
    selected.value = shape
  }

  function removeSelected() {
    shapes.value = shapes.value.filter((shape) => shape !== selected.value)
    selected.value = undefined
  }

  return {
    shapes,
    selected,
    chosen,
    type,
    points,
    record,
    endShape,
    removeSelected,
    undo: () => {
      points.value = points.value.slice(0, -1)
    },
    isMarking: computed(() => points.value.length > 0),
    isUnsaved: computed(() => points.value.length > 0 || shapes.value.some((shape) => !kept.includes(shape))),
  }
}
export type Marking = ReturnType<typeof useMarking>
