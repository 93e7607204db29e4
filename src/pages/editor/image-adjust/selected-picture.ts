import { computed } from 'vue'
import { services } from '@/app/services'
import { updateSelectedAttributes } from '@/canvas/core/actions/attributes'
import { BitmapDisplay } from '@/canvas/scene/display/bitmap'
import { createAdjustments, pickAdjustments, type ImageAdjustments } from '@/canvas/scene/image/adjust'

/** The adjustments with which the selected picture is shown now. */
export const adjustments = computed((): ImageAdjustments => {
  const [record] = services.canvasStore.selection.records
  return { ...createAdjustments(), ...(record && pickAdjustments(record)) }
})

/** Shows other adjustments. What a finger passes on its way is no step that could be undone. */
export function adjustPicture(change: Partial<ImageAdjustments>, { isPassing = false } = {}): void {
  updateSelectedAttributes(services.canvasStore.pages.requireCanvas(), change, 'selected', { makesStep: !isPassing })
}

export function selectedPicture(): BitmapDisplay | undefined {
  const [display] = services.canvasStore.pages.canvas?.selection.displays ?? []
  return display instanceof BitmapDisplay ? display : undefined
}
