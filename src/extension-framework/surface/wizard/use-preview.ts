import { onBeforeUnmount, onMounted, ref, shallowRef, type Ref } from 'vue'
import { PROCESSING_MODE as MODE } from '@/common/enums'
import { onlyLatest } from '@/common/only-latest'
import { areaOfJob } from '../../canvas/central-axis'
import { isInside } from '../../job/areas'
import { BoundsBox } from '../../job/bounds-box'
import { surfaceOf, type MeasuredSurface } from '../../job/surfaces'
import type { Drawing } from '../../machine/app'
import type { Machine } from '../../machine/machine'
import type { SurfaceScene, SurfaceView } from '../preview/scene'
import { isSteep, readSurface } from '../preview/surface-grid'
import { keepSurface } from '../surface-model'

const PIXELS_PER_MM = 10

/** What will be burnt on the surface, as it lies on the bed. */
async function designOn(machine: Machine): Promise<Drawing | undefined> {
  const { app, model, info } = machine
  const { editor } = app
  const { items, displays } = await app.page('frame')
  const area = areaOfJob(machine, editor.page)
  const displayIds = items
    .filter(({ id, visible }) => visible !== false && !displays.get(id)?.processIgnore)
    .filter((item) => isInside(new BoundsBox().addRect(item), area))
    .map(({ id }) => id)
  const shot = editor.draw(displayIds, PIXELS_PER_MM)
  const { offsetX = 0, offsetY = 0 } = model.area(info, editor.page)
  return shot && { ...shot, x: shot.x - offsetX, y: shot.y - offsetY }
}

/** State of the preview: the surface, what is shown of it, and its scene once that is there. */
function createPreview(machine: Machine) {
  const { page } = machine.app.editor
  return {
    machine,
    mode: page.mode,
    surface: shallowRef(surfaceOf(machine.info, page)!),
    isBuilding: ref(true),
    hasSteep: ref(false),
    /** Indexes of points that shall be measured again. */
    chosen: ref<number[]>([]),
    hasDesign: ref(false),
    hasLines: ref(true),
    view: ref<SurfaceView>('free'),
    building: onlyLatest(),
    scene: undefined as SurfaceScene | undefined,
  }
}
type Preview = ReturnType<typeof createPreview>

/** The surface of the page in 3-D. Ends with `onLost` when no surface can be made of what was measured. */
export function usePreview(
  machine: Machine,
  element: Ref<HTMLElement | undefined>,
  { laysDesign, onLost }: { laysDesign: boolean; onLost: () => void },
) {
  const preview = createPreview(machine)
  const { mode, surface, isBuilding, hasSteep, chosen, hasDesign, hasLines, view } = preview

  onMounted(async () => {
    try {
      await openScene(preview, element)
      if (preview.scene && laysDesign) await toggleDesign(preview)
    } catch (error) {
      if (!element.value) return
      machine.app.log.error('no surface to be shown', error)
      machine.app.showToast('v2_2.revolution_enlarge_measurement', 'error')
      keepSurface(machine)
      onLost()
    }
  })
  onBeforeUnmount(() => closeScene(preview))

  return {
    mode,
    surface,
    isBuilding,
    hasSteep,
    chosen,
    hasDesign,
    hasLines,
    view,
    toggleDesign: () => toggleDesign(preview),
    change: (values: Partial<MeasuredSurface>) => changeSurface(preview, values),
    toggleLines() {
      hasLines.value = !hasLines.value
      preview.scene?.showLines(hasLines.value)
    },
    look(next: SurfaceView) {
      view.value = next
      preview.scene?.look(next)
    },
    zoom: (factor: number) => preview.scene?.zoom(factor),
  }
}

async function openScene(preview: Preview, element: Ref<HTMLElement | undefined>): Promise<void> {
  const { SurfaceScene } = await import('../preview/scene')
  if (!element.value) return
  const { value: surface } = preview.surface
  const places = surface.points.map(({ place }) => place!)
  preview.scene = new SurfaceScene(element.value, places, (index) => choosePoint(preview, index))
  await buildSurface(preview, surface)
}

function closeScene(preview: Preview): void {
  preview.building.end()
  preview.scene?.dispose()
  preview.scene = undefined
}

const buildSurface = (preview: Preview, surface: MeasuredSurface): Promise<void> =>
  preview.building.run(async (signal) => {
    const { machine, mode, isBuilding, hasSteep } = preview
    isBuilding.value = true
    try {
      const grid = await readSurface(machine.app, mode, surface)
      signal.throwIfAborted()
      hasSteep.value = isSteep(grid)
      preview.scene!.show(grid)
    } finally {
      if (!signal.aborted) isBuilding.value = false
    }
  })

/** Chooses a point to be measured again, or no longer. */
function choosePoint({ mode, chosen, scene }: Preview, index: number): void {
  // Single points of a round piece tell little: it is measured again as a whole.
  if (mode !== MODE.CURVE_PROCESS) return
  const { value } = chosen
  chosen.value = value.includes(index) ? value.filter((each) => each !== index) : [...value, index]
  scene!.choose(chosen.value)
}

async function toggleDesign(preview: Preview): Promise<void> {
  const { machine, hasDesign } = preview
  const design = hasDesign.value ? undefined : await designOn(machine)
  if (!design && !hasDesign.value) machine.app.showToast('device.measure.no_map', 'error')
  hasDesign.value = !!design
  preview.scene?.lay(design)
}

async function changeSurface(preview: Preview, values: Partial<MeasuredSurface>): Promise<void> {
  const { machine, surface } = preview
  const before = surface.value
  const changed = { ...before, ...values }
  surface.value = changed
  try {
    await buildSurface(preview, changed)
    keepSurface(machine, changed)
  } catch (error) {
    // What was overtaken by a newer change, or by the end, is no failure.
    if (surface.value !== changed || !preview.scene) return
    machine.app.log.error('the surface did not change', error)
    surface.value = before
  }
}
