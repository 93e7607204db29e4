import { cloneDeep, isEqual, partition } from 'es-toolkit'
import { nextTick, reactive, shallowRef, toRaw } from 'vue'
import { PROCESSING_MODE } from '@/common/enums'
import { services } from '@/app/services'
import type { KeptWithPage } from '@/extension-framework/job/job'
import { pageAbout, type Machine } from '@/extension-framework/machine/machine'
import { modeTip } from '@/extension-framework/machine/offers'
import { messageServices } from '@/extension-framework/messages/message-services'
import { findMisfits, type Misfit } from '@/extension-framework/screens/parameters/misfits'
import type { FormValues } from '@/kit'
import { DataSourceManage } from './holder'
import type { ElementInfo, MaterialEntry } from './types'

/** The modes in which the machine's lasting hints would only be in the way. */
const WITHOUT_HINTS: readonly string[] = [
  PROCESSING_MODE.LASER_CYLINDER,
  PROCESSING_MODE.SCREEN_PRINT,
  PROCESSING_MODE.CONVEYOR_EXTENSION,
  PROCESSING_MODE.RELIEF_PROCESS,
  PROCESSING_MODE.FREE_PLANE,
  PROCESSING_MODE.HONEYCOMB_PANEL,
  PROCESSING_MODE.INK_PRINT,
]

/** The values of the page on the canvas, with its mode. */
const pageValues = reactive<FormValues>({})
/** The values of the selected elements; null where they differ. */
const elementValues = reactive<FormValues>({})

/** What the machine's model keeps with the page. */
const customData = shallowRef<KeptWithPage>({})

/** The types in which the page's elements are processed: what of the bed can be used may follow from them. */
const types = shallowRef<readonly string[]>([])
function refreshTypes(): void {
  const next = DataSourceManage.dataSource?.types ?? []
  if (!isEqual(next, types.value)) types.value = next
}

/** The project is saved a moment after its pages have changed, and these values belong to them. */
const noticeChange = () => services.canvasStore.covers.renewSoon()

const currentMachine = () => services.deviceManager.machine

function replaceWith(target: FormValues, values: object): void {
  for (const key of Object.keys(target)) if (!(key in values)) delete target[key]
  Object.assign(target, values)
}

function refreshDeviceValues() {
  const prevData = cloneDeep(toRaw(pageValues))
  replaceWith(pageValues, DataSourceManage.dataSource?.getDeviceFormValues() ?? {})
  customData.value = DataSourceManage.dataSource?.customData ?? {}
  refreshTypes()
  return { prevData, nextData: cloneDeep(toRaw(pageValues)) }
}

const refreshElementValues = () => replaceWith(elementValues, DataSourceManage.dataSource?.getProcessDataValues() ?? {})

const pageOf = (form: FormValues) => ({
  mode: form.mode as string,
  form,
  customData: customData.value,
  types: types.value,
})

/** The canvas takes on the work area of the mode, or of another head. */
function updateProcessingArea(): void {
  const machine = currentMachine()
  const { pageId } = DataSourceManage.dataSource ?? {}
  if (!machine || !pageId || !pageValues.mode) return
  const option = { ...machine.model.area(machine.info, pageOf(pageValues)) }
  services.canvasStore.updateCanvasArea({ pageId, option })
}

/** The machine learns which page is open, and the user what he has to look after in a mode that is new to him. */
function tellPage(before?: FormValues, isNewMode = false, showsTip = isNewMode): void {
  const machine = currentMachine()
  if (!machine || !pageValues.mode) return
  if (isNewMode) {
    const content = showsTip ? modeTip(machine, pageOf(pageValues))?.text : undefined
    const tip = { content, link: pageAbout(machine, 'guide'), linkText: 'device.common.learn_more' }
    if (content) messageServices.showKeepAlive?.(tip)
    else messageServices.closeKeepAlive?.()
  }
  machine.model.on?.pageChanged?.(machine, pageOf(pageValues), before && pageOf(before))
}

async function openPage(id: string): Promise<void> {
  const { dataSource } = DataSourceManage
  if (!dataSource || !id) return
  const isOther = dataSource.pageId !== id
  dataSource.pageId = id
  const { prevData } = refreshDeviceValues()
  tellPage(prevData, isOther)
  refreshElementValues()
  updateProcessingArea()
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

/** Values have changed without the forms: these show them, and they are saved with the project. */
function takeOutsideChange(): void {
  updateFormData()
  noticeChange()
}

/** A user's own material may be thicker than the machine can take. */
function limitThickness(material: MaterialEntry | null): MaterialEntry | null {
  if (!material?.isCustom) return material
  const { maxThickness = Infinity } = currentMachine()?.model ?? {}
  const limit = typeof maxThickness === 'function' ? maxThickness(pageValues) : maxThickness
  const thickness = Math.min(material.thickness ?? 0, limit) || null
  return { ...material, thickness }
}

function changePageValue(key: string, value: any): void {
  const { dataSource } = DataSourceManage
  if (!dataSource) return
  dataSource.setDeviceFormValues(key, key === 'material' ? limitThickness(value) : value)
  noticeChange()
  const change = refreshDeviceValues()
  refreshElementValues()
  const { prevData, nextData } = change
  tellPage(prevData, nextData.mode !== prevData.mode, !WITHOUT_HINTS.includes(nextData.mode))
  if (key === 'mode') {
    updateProcessingArea()
    void nextTick(() => reapplyMaterial(change.nextData.mode))
  }
}

/** The new mode has recommendations of its own for the same object. */
function reapplyMaterial(mode: string): void {
  const { material } = pageValues
  if (pageValues.mode !== mode || !material) return
  const materials = services.materialStore
  const entry = materials.getMaterialList.find(({ id }) => id === material)
  if (!entry) return
  DataSourceManage.dataSource?.setDeviceFormValues('material', { ...cloneDeep(entry), isSameObject: true })
  updateFormData()
  if (entry.id > 0) void materials.sortLocalMaterial(entry.id)
}

function tellFields({ host }: Machine, key: string, fields: readonly Misfit[]): void {
  const names = fields.map(({ label }) => host.text(label))
  if (names.length) host.show({ key, values: { fields: names.join(', ') } })
}

/** Nothing stays that the page's form could not hold. What was measured is asked for anew, the rest comes as near as it can. */
function fitPageValues(): void {
  const machine = currentMachine()
  if (!machine || !pageValues.mode) return
  const misfits = findMisfits(machine, pageValues)
  for (const { name, value } of misfits) changePageValue(name, value)
  const [cleared, adjusted] = partition(misfits, ({ value }) => value === null)
  tellFields(machine, 'device.common.values_cleared', cleared)
  tellFields(machine, 'device.common.values_adjusted', adjusted)
}

function changeElementValues(key: string, value: unknown): void {
  DataSourceManage.dataSource?.setProcessDataValues(key, value)
  refreshTypes()
  refreshElementValues()
  noticeChange()
}

function stopFilling(): void {
  DataSourceManage.dataSource?.stopFilling()
  takeOutsideChange()
}

function keepWithPage(fields: KeptWithPage): void {
  DataSourceManage.dataSource?.keepWithPage(fields)
  customData.value = DataSourceManage.dataSource?.customData ?? {}
  noticeChange()
}

const shared = {
  /** The open one, as machines see it. */
  get page() {
    return pageOf(pageValues)
  },
  keepWithPage,
  pageValues,
  elementValues,
  openPage,
  updateSelectedElements,
  refreshTypes,
  updateFormData,
  takeOutsideChange,
  updateProcessingArea,
  tellPage,
  changePageValue,
  fitPageValues,
  changeElementValues,
  stopFilling,
  get dataSource() {
    return DataSourceManage.dataSource
  },
}

/** Screens and extensions read and change the processing data through this. */
export const useDataSource = () => shared
