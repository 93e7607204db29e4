import { DIRECTION, PROCESSING_MODE } from '@/common/enums'
import { saveFileWithFetch } from '@/app/files/file-server'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { getCanvasData } from '@/canvas/core/export/job-data'
import { getDisplaysShot } from '@/canvas/core/export/shots'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { Design, Machine, Page, Purpose } from '@/extension-framework'

type Element = { id: string; visible?: boolean }

/** Reads the open page, or these elements of it, as a machine gets them. */
export async function readPage(purpose: Purpose, ids?: readonly string[]): Promise<Design> {
  const { canvasStore, processingValues } = services
  const { machine } = services.deviceManager
  const canvas = canvasStore.pages.canvas
  if (!machine || !canvas) throw new Error('no processing data')
  processingValues.fitPage()
  const isFrame = purpose === 'frame'
  // Pictures go to the host as they are exported, never through the job's records.
  const folder = `/canvasSource/${purpose}/`
  if (!isFrame) await DeApi.fileHelper.deleteDictory('temporary', folder)
  const { displays } = processingValues.copyPage()
  const page = structuredClone(processingValues.page)
  const outSideRange = endlessRange(machine, page)
  const drawing = machine.model.drawing?.(page.mode)
  const items = await getCanvasData(canvas, {
    vectorScaleNum: 30,
    excludeOutSide: true,
    exportVectorPathWhenFill: true,
    vectorAsNoFill: true,
    imageData: !isFrame,
    path: !isFrame,
    dataImageExport: async (data) => (await saveFileWithFetch('temporary', folder, data as BlobPart as Blob)).filePath,
    pathOptions: { optimizePathInterpolation: true, keepCurve: true },
    outSideRange,
    ...drawing,
    ...(ids && { ids: [...ids], clearSelected: false, autoEndEditMode: false }),
  })
  const design = { ...page, items, displays, layerOrder: canvasStore.layers.order() } as Design
  if (purpose !== 'burn') return design
  const isBurnt = ({ id, visible }: Element) => visible !== false && !displays.get(id)?.processIgnore
  if (drawing?.excludeOutSide !== false) {
    const inside = new Set(canvas.elements.find({ ids, excludeOutSide: true, outSideRange }))
    const outside = canvas.elements.find({ ids }).filter((element) => isBurnt(element) && !inside.has(element))
    if (outside.length) machine.app.show({ key: 'device.process.left_outside', values: { count: outside.length } })
  }
  const burntIds = items.filter(isBurnt).map(({ id }) => id)
  return { ...design, picture: drawPicture(canvas, page.mode, burntIds) }
}

/** What lies wholly beside the bed is left out, but not where a piece turns on under the head. */
function endlessRange({ model, info }: Machine, page: Page) {
  const endless = model.area(info, page).endlessSides ?? []
  return {
    ...(endless.includes(DIRECTION.RIGHT) && { width: Infinity }),
    ...(endless.includes(DIRECTION.BOTTOM) && { height: Infinity }),
  }
}

/** Draws what is burnt, as a data address. */
function drawPicture(canvas: DCanvas, mode: string, ids: string[]): string | undefined {
  // The picture of a relief is also its preview.
  const scaleNum = mode === PROCESSING_MODE.RELIEF_PROCESS ? 6 : 2
  const shot = getDisplaysShot(canvas, canvas.elements.find({ ids }), { scaleNum })
  return shot?.toDataURL('image/png', 0.8)
}
