import { services } from '@/app/services'
import type { Area, Machine } from '@/extension-framework'

/** The page that lies on a bed which the phone's camera photographs. */
export interface Bed {
  machine: Machine
  /** Nothing where a photo would not show what lies under the design. */
  area?: Area
  /** Tells it from others. */
  key: string
}

export function openBed(): Bed | undefined {
  const { canvasStore, dataSourceStore, deviceManager } = services
  const { machine, currentInstanceId } = deviceManager
  const { page } = dataSourceStore
  const camera = machine?.model.phoneCamera
  if (!machine || !camera || !page.mode || !canvasStore.currentId) return undefined
  const area = camera.modes.includes(page.mode) ? machine.model.area(machine.info, page) : undefined
  return { machine, area, key: JSON.stringify([currentInstanceId, canvasStore.currentId, page.mode, area]) }
}
