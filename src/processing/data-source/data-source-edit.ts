import { isEqual } from 'es-toolkit'
import type { ElementValues } from '@/extension-framework/job/values'
import { DataSourceModel } from './data-source-model'
import {
  activeKey,
  activeSet,
  currentTypeData,
  imageTypeOf,
  pickKeys,
  PLAN_TYPES,
  PROCESSING_TYPE_DISPLAY_CONFIG,
  rangeUpTo,
  SHARED_PARAM_KEYS,
} from './records'
import { forgetReplacedType } from './replaced-types'
import {
  DATA_SOURCE_EVENTS,
  type DisplayConfigEntry,
  type DisplayProcessData,
  type MaterialEntry,
  type ProcessingParamPreset,
  type ProcessTypeData,
} from './types'

export interface MatrixRequest {
  processingType: string
  planType?: string
  matrix: ElementValues
  laser?: string
}

export interface ParamTestRecord {
  testDisplays: { id: string; value: ElementValues }[]
  textDisplays: { ids: string[]; processingType: string; value: ElementValues }
}

const KNIFE_HEADS = [
  ['KNIFE_CUTTING', 'PASSIVE_KNIFE'],
  ['ACTIVE_KNIFE_CUT', 'ACTIVE_CUT'],
  ['ACTIVE_DISC_PRESS', 'ACTIVE_DISC'],
]
/** The form values whose change may make another speed the highest. */
const AFFECT_SPEED = ['mode', 'material', 'rotaryAttachmentType', 'diameter', 'perimeter']
const AFFECT_TYPE = ['processHead', 'processingType', 'materialType', 'saveParam']

const oneDecimal = (value: number) => Math.round(value * 10) / 10
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** A range of powers stays a range: the lower end below the upper one. */
function fitRange(stored: number[] = [0, 0], [low, high]: unknown[]): number[] {
  const [min, max] = [...stored].sort((a, b) => a - b)
  if (isNumber(low) && isNumber(high)) return [low, high]
  if (isNumber(high)) return high > min ? [min, high] : stored
  if (isNumber(low)) return low < max ? [low, max] : stored
  return stored
}

/** The user's own values, made from those that held until now. */
function ownValues(record: ProcessTypeData): ElementValues {
  if (record.materialType !== 'customize') {
    record.parameter.customize = { ...activeSet(record) }
    record.materialType = 'customize'
  }
  record.parameter.customize ??= {}
  return record.parameter.customize
}

/** What forms and tools change. */
export class DataSourceEdit extends DataSourceModel {
  private typeData(id: string): ProcessTypeData | undefined {
    return currentTypeData(this.page?.displays[id])
  }

  private defaultKeys(type: string): string[] {
    return Object.keys(this.getDefaultElementValues()[type] ?? {})
  }

  // One element

  setProcessParamValues(id: string, key: string, value: any): void {
    const record = this.typeData(id)
    if (!record) return
    const values = ownValues(record)
    if (key === 'powerMinMaxRange') {
      values.powerMinMaxRange = fitRange(values.powerMinMaxRange, value)
      values.power = Math.max(...values.powerMinMaxRange)
      return
    }
    Object.assign(values, { [key]: value })
    if (key === 'power' && values.powerMinMaxRange) values.powerMinMaxRange = rangeUpTo(value, values.powerMinMaxRange)
  }

  /** Changes a value that is no part of a material's recommendations: they hold as before. */
  private setSharedParamValue(id: string, key: string, value: unknown): void {
    const record = this.typeData(id)
    if (record) record.parameter[activeKey(record)] = { ...activeSet(record), [key]: value }
  }

  setMatrixParam(id: string, values: ElementValues = {}): void {
    const record = this.typeData(id)
    if (record) Object.assign(ownValues(record), values)
  }

  setProcessingType(id: string, type: string): void {
    const display = this.page?.displays[id]
    if (!display) return
    const old = activeSet(currentTypeData(display))
    display.processingType = type
    display.isFill = PROCESSING_TYPE_DISPLAY_CONFIG[type]?.isFill ?? display.isFill
    const next = activeSet(currentTypeData(display))
    if (!old || !next) return
    const shared = SHARED_PARAM_KEYS.filter((key) => key in next)
    Object.assign(next, pickKeys(old, shared))
  }

  /** Gives an element another tool, and a type that this can do. Answers what the canvas has to show. */
  setProcessHead(id: string, head: string): DisplayConfigEntry[] {
    const display = this.page?.displays[id]
    if (!display) return []
    display.processHead = head
    const option = this.getProcessingTypes({ mode: this.page!.mode, imageType: imageTypeOf(display.type) }).find(
      ({ processHead }) => processHead?.includes(head),
    )
    if (!option) return []
    this.setProcessingType(id, option.value)
    return [this.configFor(id, option.value)]
  }

  setMaterialType(id: string, { type, data = {} }: { type?: string; data?: ElementValues }): void {
    const record = this.typeData(id)
    if (!type || !record) return
    const keys = this.defaultKeys(this.page!.displays[id].processingType)
    const values = { ...pickKeys(activeSet(record), keys), ...pickKeys(data, keys) }
    const isOfficial = PLAN_TYPES.includes(type)
    record.materialType = isOfficial ? 'official' : type
    if (isOfficial) record.planType = type
    record.parameter.customize = values
    if (isOfficial) record.parameter.official = structuredClone(values)
  }

  saveParam(id: string, preset: ProcessingParamPreset): void {
    if (!preset.processingType) return
    this.setMaterialType(id, { type: preset.id, data: preset.data })
    this.addPresets([preset])
  }

  setLaser(pageId: string, id: string, laser: string): void {
    const page = this.pages[pageId]
    const display = page?.displays[id]
    if (!display) return
    for (const [type, record] of Object.entries(display.data)) {
      if (!activeSet(record)?.laser) continue
      const isOfficial = page.data.material && record.materialType === 'official'
      const { planType, data } = this.getRecommendParamValues({
        processingType: type,
        processingData: isOfficial ? this.officialMaterials[pageId]?.processingData : undefined,
        planType: 'official',
        filterPlanTypeData: { ...this.getCurrentProcessing(record, page.mode), laser },
      })
      if (Object.keys(data).length) {
        record.planType = planType
        record.parameter.official = pickKeys(data, this.defaultKeys(type))
      } else if (record.materialType === 'official') ownValues(record).laser = laser
      // A preset stays one.
      else record.parameter.customize = { ...record.parameter.customize, laser }
    }
  }

  batchUpdateLaser(laser: string): void {
    for (const [pageId, { displays }] of Object.entries(this.pages))
      for (const id of Object.keys(displays)) this.setLaser(pageId, id, laser)
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA)
  }

  // The selection

  setProcessDataValues(key: string, value: any): void {
    const form = this.getDeviceFormValues()
    const configs: DisplayConfigEntry[] = []
    for (const [id, display] of this.selected) {
      if (key === 'processingType' || key === 'processHead') forgetReplacedType(display)
      if (SHARED_PARAM_KEYS.includes(key)) this.setSharedParamValue(id, key, value)
      else if (key === 'processIgnore') display.processIgnore = value
      else if (key === 'processHead') configs.push(...this.setProcessHead(id, value))
      else if (key === 'laser') this.setLaser(this.pageId, id, value)
      else if (key === 'processingType') this.setProcessingType(id, value)
      else if (key === 'materialType') this.setMaterialType(id, value)
      else if (key === 'saveParam') this.saveParam(id, value)
      else if (key === 'matrixParam') this.setMatrixParam(id, value)
      else this.setProcessParamValues(id, key, value)
      if (AFFECT_TYPE.includes(key)) this.updateSpeed(form, display)
    }
    if (key === 'processingType') this.updateSelectedAttributes(value)
    this.showConfigs(configs)
  }

  /** The selection has become such that nothing in it can be filled. */
  stopFilling(): void {
    const { page } = this
    const filled = this.selected.filter(([, { isFill }]) => isFill)
    if (!page || !filled.length) return
    const unfilled = (type: string) => !PROCESSING_TYPE_DISPLAY_CONFIG[type]?.isFill
    const typesOf = ({ type }: DisplayProcessData) => {
      const { offered, standIn } = this.typesFor(page.mode, type, false)
      return { offered: offered.filter(unfilled), standIn }
    }
    this.fitTypes(this.pageId, typesOf, filled)
    // No other mode may fill them again.
    for (const [, element] of filled) {
      forgetReplacedType(element)
      this.updateSpeed(this.getDeviceFormValues(), element)
    }
  }

  updateSelectedAttributes(type: string): void {
    const config = PROCESSING_TYPE_DISPLAY_CONFIG[type]
    if (config) this.shown?.updateSelected(config)
  }

  removeProcessingParam(presetId: string): void {
    for (const { displays } of Object.values(this.pages))
      for (const { data } of Object.values(displays))
        for (const record of Object.values(data))
          if (record.materialType === presetId) record.materialType = 'customize'
  }

  // The page's form

  setDeviceFormValues(key: string, value: any): void {
    const { page } = this
    if (!page) return
    switch (key) {
      case 'mode':
        this.setDeviceMode(value)
        break
      case 'material':
        this.setMaterial(value)
        break
      case 'diameter':
        page.data.diameter = value
        page.data.perimeter = isNumber(value) ? oneDecimal(value * Math.PI) : null
        break
      case 'perimeter':
        page.data.perimeter = value
        page.data.diameter = isNumber(value) ? oneDecimal(value / Math.PI) : null
        break
      default:
        Object.assign(page.data, { [key]: value })
    }
    if (AFFECT_SPEED.includes(key)) {
      const form = this.getDeviceFormValues()
      for (const display of Object.values(page.displays)) this.updateSpeed(form, display)
    }
  }

  setDeviceMode(mode: string): void {
    const page = this.page!
    const types = this.getProcessingTypes({ mode })
    const { material = 0, thickness = null, perimeter = null, diameter = null } = page.data
    const defaults = structuredClone(this.providers.deviceDataValues?.[mode] ?? {})
    page.mode = mode
    page.data = { ...defaults, material, thickness, perimeter, diameter }
    this.fitTypes(this.pageId, ({ type }) => {
      const offered = types.filter(({ imageType }) => imageType === imageTypeOf(type)).map(({ value }) => value)
      return { offered, standIn: offered[0] }
    })
    this.applyPageConfig(this.pageId, mode)
  }

  setMaterial(entry: MaterialEntry | null): void {
    const page = this.page!
    const { justUpdateProcessingData: onlyRefreshes, isSameObject, ...material } = entry ?? { id: 0 }
    const before = this.officialMaterials[this.pageId]
    if (material.id > 0) this.officialMaterials[this.pageId] = material
    else delete this.officialMaterials[this.pageId]
    if (!onlyRefreshes) page.data.material = material.id
    if (!onlyRefreshes && !isSameObject) this.takeMeasures(material, before)
    let changesHeads = false
    for (const [id, display] of Object.entries(page.displays)) {
      for (const [type, record] of Object.entries(display.data))
        this.applyMaterial(material, page.mode, type, record, onlyRefreshes)
      if (page.mode !== 'KNIFE_COMBINE' || material.id <= 0 || onlyRefreshes || display.type === 'BITMAP') continue
      const pair = KNIFE_HEADS.find(([type]) => material.processingData?.[type])
      if (!pair || pair[0] === display.processingType) continue
      this.setProcessingType(id, pair[0])
      display.processHead = pair[1]
      changesHeads = true
    }
    if (changesHeads) this.emit(DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST)
  }

  private takeMeasures({ thickness = null, diameter }: MaterialEntry, before?: MaterialEntry): void {
    const { data } = this.page!
    data.thickness = thickness
    // Where neither material is a round object, the user has measured his own.
    if (!diameter && !before?.diameter) return
    data.diameter = diameter || null
    data.perimeter = diameter ? diameter * Math.PI : null
  }

  private recommend(material: MaterialEntry | undefined, mode: string, type: string, record: ProcessTypeData) {
    const { planType, data } = this.getRecommendParamValues({
      processingType: type,
      processingData: material?.processingData,
      planType: record.planType ?? this.getDefaultPlanType(type),
      filterPlanTypeData: this.getCurrentProcessing(record, mode),
    })
    return { planType, values: pickKeys(data, this.defaultKeys(type)) }
  }

  private applyMaterial(
    material: MaterialEntry,
    mode: string,
    type: string,
    record: ProcessTypeData,
    onlyRefreshes = false,
  ): void {
    const { planType, values } = this.recommend(material, mode, type, record)
    const base = { ...structuredClone(this.getDefaultElementValues()[type] ?? {}), ...activeSet(record) }
    if (!material.id || !Object.keys(values).length) {
      record.materialType = 'customize'
      record.parameter = { customize: base }
      return
    }
    if (!onlyRefreshes) {
      record.materialType = 'official'
      record.planType = planType
    } else if (!this.optionOf(type)?.planType?.includes(record.planType ?? 'official')) record.planType = planType
    record.parameter.official = { ...base, ...values }
  }

  /** Fills what an opened project lacks with what its materials recommend today. */
  batchUpdateOfficialMaterial(materials: MaterialEntry[]): void {
    for (const [pageId, { data: form, displays, mode }] of Object.entries(this.pages)) {
      const known = form.material ? materials.find(({ id }) => id === form.material) : undefined
      if (known) this.officialMaterials[pageId] = known
      const material = this.officialMaterials[pageId]
      if (!material) continue
      for (const { data } of Object.values(displays))
        for (const [type, record] of Object.entries(data)) {
          const { values } = this.recommend(material, mode, type, record)
          if (Object.keys(values).length) {
            const defaults = structuredClone(this.getDefaultElementValues()[type] ?? {})
            record.parameter.official = { ...defaults, ...values, ...record.parameter.official }
          } else {
            delete record.parameter.official
            if (record.materialType === 'official') record.materialType = 'customize'
          }
        }
    }
  }

  /** Parameters that were picked in a matrix of samples. */
  setMatrixParamFromOutside({ processingType, planType, matrix, laser }: MatrixRequest): void {
    const { page } = this
    if (!page) return
    const matches = ([, display]: [string, DisplayProcessData]) => display.processingType === processingType
    for (const [id, display] of Object.entries(page.displays).filter(matches)) {
      const record = currentTypeData(display)
      if (!record || (planType && planType === record.planType)) continue
      const { data } = this.getRecommendParamValues({
        processingType,
        processingData: this.getOfficialMaterial()?.processingData,
        planType: planType ?? record.planType ?? this.getDefaultPlanType(processingType),
        filterPlanTypeData: this.getCurrentProcessing(record, page.mode),
      })
      if (laser && data.laser && data.laser !== laser) continue
      const known: Readonly<Record<string, unknown>> = { ...data }
      const base: ElementValues = Object.fromEntries(Object.keys(matrix).map((key) => [key, known[key] ?? 0]))
      const chosen = { power: matrix.power || base.power, speed: matrix.speed || base.speed }
      this.setMaterialType(id, { type: planType, data })
      if (isEqual(chosen, base)) continue
      this.setMatrixParam(id, matrix)
      this.setProcessParamValues(id, 'processingLightSource', planType)
    }
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA)
  }

  updateParamTest({ testDisplays, textDisplays }: ParamTestRecord, keptTextId?: string): void {
    for (const { id, value } of testDisplays) this.setMatrixParam(id, value)
    const { ids, processingType, value } = textDisplays
    for (const id of ids) {
      const type = keptTextId && id !== keptTextId ? 'FILL_VECTOR_ENGRAVING' : processingType
      const record = this.page?.displays[id]?.data[type]
      if (record) record.parameter.customize = { ...record.parameter.customize, ...value }
    }
  }
}
