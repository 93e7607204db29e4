import { cloneDeep } from 'es-toolkit'
import { nextTick, reactive, toRaw } from 'vue'
import { PROCESSING_MODE, UI_EVENT } from '@/common/enums'
import { findService } from '@/app/services'
import { DataSourceManage } from './holder'
import type { ElementInfo, ParamSet } from './types'

/** In these the machine's lasting hints would only be in the way. */
const WITHOUT_HINTS: readonly string[] = [
  PROCESSING_MODE.LASER_CYLINDER,
  PROCESSING_MODE.SCREEN_PRINT,
  PROCESSING_MODE.CONVEYOR_EXTENSION,
  PROCESSING_MODE.RELIEF_PROCESS,
  PROCESSING_MODE.FREE_PLANE,
  PROCESSING_MODE.HONEYCOMB_PANEL,
  PROCESSING_MODE.INK_PRINT,
]

/** Of the page on the canvas, with its mode. */
const deviceValues = reactive<ParamSet>({})
/** Of the selected elements; null where they differ. */
const elementValues = reactive<ParamSet>({})

/** The project is saved a moment after its pages have changed, and these values belong to them. */
const noticeChange = () => findService('canvasStore')?.noticeCoverDelay()

const currentExt = (): any => findService('deviceManager')?.ext

function replaceWith(target: ParamSet, values: ParamSet): void {
  for (const key of Object.keys(target)) if (!(key in values)) delete target[key]
  Object.assign(target, values)
}

function refreshDeviceValues() {
  const prevData = cloneDeep(toRaw(deviceValues))
  replaceWith(deviceValues, DataSourceManage.dataSource?.getDeviceFormValues() ?? {})
  const nextData = cloneDeep(toRaw(deviceValues))
  currentExt()?.handleDeviceFormValueChanged?.(prevData, nextData)
  return { prevData, nextData }
}

const refreshElementValues = () => replaceWith(elementValues, DataSourceManage.dataSource?.getProcessDataValues() ?? {})

/** The canvas takes on the work area of the mode. */
function updateProcessingArea(canvasId: string, mode: string): void {
  const ext = currentExt()
  if (!ext || !mode) return
  const area = ext.getOriginCurrentArea?.(mode) ?? ext.getCurrentArea(mode)
  ext.emit(UI_EVENT.UPDATE_PROCESSING_AREA, { canvasId, option: { ...area.current } })
}

async function updateCanvasId(id: string): Promise<void> {
  const { dataSource } = DataSourceManage
  if (!dataSource || !id) return
  const { canvasId: prevId } = dataSource
  dataSource.canvasId = id
  currentExt()?.onCanvasIdUpdate({ ...refreshDeviceValues(), prevId, nextId: id })
  refreshElementValues()
  updateProcessingArea(id, deviceValues.mode)
}

function updateSelectedElements(elements: ElementInfo[]): void {
  const { dataSource } = DataSourceManage
  if (!dataSource) return
  dataSource.elements = elements
  refreshElementValues()
}

function updateFormData(): void {
  refreshDeviceValues()
  refreshElementValues()
}

/** A user's own material may be thicker than the machine can take. */
function limitThickness(material: any): unknown {
  if (!material?.isCustom) return material
  const limit = currentExt()?.maxValidThickness ?? Infinity
  const thickness = Math.min(material.thickness ?? 0, limit) || null
  return { ...material, thickness }
}

function deviceDataHandler(key: string, value: any): void {
  const { dataSource } = DataSourceManage
  if (!dataSource) return
  dataSource.setDeviceFormValues(key, key === 'material' ? limitThickness(value) : value)
  noticeChange()
  const change = refreshDeviceValues()
  refreshElementValues()
  const hideKeepAliveToast = WITHOUT_HINTS.includes(change.nextData.mode)
  currentExt()?.onDeviceValueChange?.(change, { hideKeepAliveToast })
  if (key === 'mode') {
    updateProcessingArea(dataSource.canvasId, deviceValues.mode)
    void nextTick(() => reapplyMaterial(change.nextData.mode))
  }
}

/** The new mode has recommendations of its own. */
function reapplyMaterial(mode: string): void {
  const { material } = deviceValues
  if (deviceValues.mode !== mode || !material) return
  const materials = findService('materialStore')
  const entry = materials?.getMaterialList.find(({ id }) => id === material)
  if (!materials || !entry) return
  DataSourceManage.dataSource?.setDeviceFormValues('material', cloneDeep(entry), true)
  updateFormData()
  if (entry.id > 0) void materials.sortLocalMaterial(entry.id)
}

function elementDataHandler(key: string, value: unknown): void {
  DataSourceManage.dataSource?.setProcessDataValues(key, value)
  refreshElementValues()
  noticeChange()
}

const shared = {
  deviceValues,
  elementValues,
  updateCanvasId,
  updateSelectedElements,
  updateFormData,
  deviceDataHandler,
  elementDataHandler,
  get dataSource() {
    return DataSourceManage.dataSource
  },
}

/** Screens and extensions read and change the processing data through this. */
export const useDataSource = () => shared
