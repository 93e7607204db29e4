import { onBeforeUnmount, onMounted, ref, shallowRef, type Ref } from 'vue'
import { PROCESSING_MODE as MODE } from '@/common/enums'
import { areaOfJob } from '../../canvas/central-axis'
import { isInside } from '../../job/areas'
import { BoundsBox } from '../../job/bounds-box'
import { onlyLatest } from '@/common/only-latest'
import { surfaceOf, type MeasuredSurface } from '../../job/surfaces'
import type { Drawing } from '../../machine/host'
import type { Machine } from '../../machine/machine'
import type { SurfaceScene, SurfaceView } from '../preview/scene'
import { isSteep, readSurface } from '../preview/surface-grid'
import { keepSurface } from '../surface-model'

const PIXELS_PER_MM = 10

/** What will be burnt on the surface, as it lies on the bed. */
async function designOn(machine: Machine): Promise<Drawing | undefined> {
  const { host, model, info } = machine
  const { editor } = host
  const { items, displays } = await host.page('frame')
  const area = areaOfJob(machine, editor.page)
  const displayIds = items
    .filter(({ id, visible }) => visible !== false && !displays.get(id)?.processIgnore)
    .filter((item) => isInside(new BoundsBox().addRect(item), area))
    .map(({ id }) => id)
  const shot = editor.draw(displayIds, PIXELS_PER_MM)
  const { offsetX = 0, offsetY = 0 } = model.area(info, editor.page)
  return shot && { ...shot, x: shot.x - offsetX, y: shot.y - offsetY }
}

/** The surface of the page in 3-D. Ends with `onLost` when no surface can be made of what was measured. */
export function usePreview(
  machine: Machine,
  element: Ref<HTMLElement | undefined>,
  { laysDesign, onLost }: { laysDesign: boolean; onLost: () => void },
) {
  const { host, info } = machine
  const { mode } = host.editor.page
  const surface = shallowRef(surfaceOf(info, host.editor.page)!)
  const isBuilding = ref(true)
  const hasSteep = ref(false)
  /** Indexes of points that shall be measured again. */
  const chosen = ref<number[]>([])
  const hasDesign = ref(false)
  const hasLines = ref(true)
  const view = ref<SurfaceView>('free')
  const building = onlyLatest()
  let scene: SurfaceScene | undefined

  const build = (changed: MeasuredSurface) =>
    building.run(async (signal) => {
      isBuilding.value = true
      try {
        const grid = await readSurface(host, mode, changed)
        signal.throwIfAborted()
        hasSteep.value = isSteep(grid)
        scene!.show(grid)
      } finally {
        if (!signal.aborted) isBuilding.value = false
      }
    })

  function pick(index: number) {
    // Single points of a round piece tell little: it is measured again as a whole.
    if (mode !== MODE.CURVE_PROCESS) return
    const { value } = chosen
    chosen.value = value.includes(index) ? value.filter((each) => each !== index) : [...value, index]
    scene!.choose(chosen.value)
  }

  async function toggleDesign() {
    const design = hasDesign.value ? undefined : await designOn(machine)
    if (!design && !hasDesign.value) host.showToast('device.measure.no_map', 'error')
    hasDesign.value = !!design
    scene?.lay(design)
  }

  async function change(values: Partial<MeasuredSurface>) {
    const before = surface.value
    const changed = { ...before, ...values }
    surface.value = changed
    try {
      await build(changed)
      keepSurface(machine, changed)
    } catch (error) {
      // What was overtaken by a newer change, or by the end, is no failure.
      if (surface.value !== changed || !scene) return
      host.log.error('the surface did not change', error)
      surface.value = before
    }
  }

  onMounted(async () => {
    try {
      const { SurfaceScene } = await import('../preview/scene')
      if (!element.value) return
      const places = surface.value.points.map(({ place }) => place!)
      scene = new SurfaceScene(element.value, places, pick)
      await build(surface.value)
      if (laysDesign) await toggleDesign()
    } catch (error) {
      if (!element.value) return
      host.log.error('no surface to be shown', error)
      host.showToast('v2_2.revolution_enlarge_measurement', 'error')
      keepSurface(machine)
      onLost()
    }
  })
  onBeforeUnmount(() => {
    building.end()
    scene?.dispose()
    scene = undefined
  })

  return {
    mode,
    surface,
    isBuilding,
    hasSteep,
    chosen,
    hasDesign,
    hasLines,
    view,
    toggleDesign,
    change,
    toggleLines() {
      hasLines.value = !hasLines.value
      scene?.showLines(hasLines.value)
    },
    look(next: SurfaceView) {
      view.value = next
      scene?.look(next)
    },
    zoom: (factor: number) => scene?.zoom(factor),
  }
}
