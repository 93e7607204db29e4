import EventEmitter from 'eventemitter3'
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import type { KeptWithPage } from '@/extension-framework/job/job'
import type { ElementValues, OpenForm, PageForm } from '@/extension-framework/job/values'
import type { FormValues } from '@/kit'
import {
  activeSet,
  CARRIED_FORM_KEYS,
  copyRecord,
  currentTypeData,
  emptyRecord,
  imageTypeOf,
  pickKeys,
  PROCESSING_TYPE_DISPLAY_CONFIG,
} from './records'
import { fitType } from './replaced-types'
import { DATA_SOURCE_EVENTS } from './types'
import type {
  CanvasProcessData,
  DataSourceProviders,
  DisplayConfigEntry,
  DisplayProcessData,
  ElementDefaults,
  ElementInfo,
  MaterialEntry,
  ProcessingParamPreset,
  ProcessingTypeOption,
  ProcessTypeData,
  ShownPages,
  WrappedPage,
} from './types'

const wrapPage = ({ mode, data, displays, customData }: CanvasProcessData): WrappedPage => ({
  mode,
  data: { [mode]: data },
  displays: new Map(Object.entries(displays)),
  ...(customData?.axis !== undefined && { axis: customData.axis }),
})

/** How every element of every page is to be processed: records, defaults and views. */
export class DataSourceModel extends EventEmitter<string> {
  /** The pages that are shown; without a canvas there are none. */
  shown: ShownPages | undefined
  protected pages = emptyRecord<CanvasProcessData>()
  protected selection: ElementInfo[] = []
  protected readonly officialMaterials = emptyRecord<MaterialEntry | undefined>()
  protected readonly presets = emptyRecord<ProcessingParamPreset>()
  private currentId = ''

  constructor(protected providers: DataSourceProviders) {
    super()
  }

  /** Another machine: its defaults hold from now on, the records stay. */
  bind(providers: DataSourceProviders): void {
    this.providers = providers
  }

  dispose(): void {
    this.removeAllListeners()
  }

  // What the machine offers

  getDefaultElementValues(): ElementDefaults {
    const { elementDataValues } = this.providers
    return (typeof elementDataValues === 'function' ? elementDataValues() : elementDataValues) ?? {}
  }

  getProcessingTypes = (filter?: { mode?: string; imageType?: string }): ProcessingTypeOption[] =>
    this.providers.getProcessingTypes?.(filter) ?? []

  protected optionOf(type: string): ProcessingTypeOption | undefined {
    return this.getProcessingTypes().find(({ value }) => value === type)
  }

  getDefaultProcessingType(mode: string, imageType: string, isFill: boolean): string {
    const options = this.getProcessingTypes({ mode, imageType })
    const option = options.find((type) => !!type.isFill === isFill) ?? options[0]
    if (option) return option.value
    return imageType === 'BITMAP' ? PROCESSING_TYPE.BITMAP_ENGRAVING : PROCESSING_TYPE.VECTOR_ENGRAVING
  }

  getDefaultPlanType(type: string): string {
    return this.optionOf(type)?.planType?.[0] ?? 'official'
  }

  /** What a material recommends: the asked plan, or the nearest that there is. */
  getRecommendParamValues({
    processingType,
    processingData,
    planType,
    filterPlanTypeData,
  }: {
    processingType: string
    processingData?: MaterialEntry['processingData']
    planType: string
    filterPlanTypeData?: ElementValues
  }): { planType: string; data: ElementValues } {
    let candidates = processingData?.[processingType] ?? []
    const filter = candidates.length ? this.optionOf(processingType)?.filterPlanType : undefined
    if (filter) candidates = filter(candidates, filterPlanTypeData ?? {})
    const data = candidates.find((record) => record.planType === planType)
    if (data) return { planType, data }
    const [first = {}] = candidates
    return { planType: first.planType ?? planType, data: first }
  }

  // Pages

  get data(): Record<string, CanvasProcessData> {
    return this.pages
  }

  get pageId(): string {
    return this.currentId
  }
  set pageId(id: string) {
    if (!id) return
    this.currentId = id
    this.setCanvas(id)
  }

  get mode(): string | undefined {
    return this.page?.mode
  }

  protected get page(): CanvasProcessData | undefined {
    return this.pages[this.currentId]
  }

  setCanvas(id: string): void {
    if (id && !this.pages[id]) this.pages[id] = this.createPage(id)
  }

  removeCanvas(id: string): void {
    delete this.pages[id]
  }

  /** The values of a page's form, with its mode. */
  getDeviceFormValues(id = this.currentId): OpenForm {
    const page = this.pages[id]
    return { mode: page?.mode ?? '', ...page?.data }
  }

  get customData(): KeptWithPage {
    return this.page?.customData ?? {}
  }
  keepWithPage(fields: KeptWithPage): void {
    if (this.page) this.page.customData = { ...this.page.customData, ...fields }
  }

  /** A copy of a page, as project files take it. */
  deviceDataFormatter(id: string): WrappedPage {
    const page = this.pages[id]
    return page ? wrapPage(structuredClone(page)) : { mode: undefined, data: {}, displays: new Map() }
  }

  /** The records themselves, for whoever only writes them down: copies of thousands would hold the page up. */
  get projectRecords(): Map<string, WrappedPage> {
    return new Map(Object.entries(this.pages).map(([id, page]) => [id, wrapPage(page)]))
  }

  get projectData(): Map<string, WrappedPage> {
    return new Map(Object.keys(this.pages).map((id) => [id, this.deviceDataFormatter(id)]))
  }

  /** A copy of the open page, as jobs take it. */
  get currentDeviceData(): WrappedPage {
    const page = this.deviceDataFormatter(this.currentId)
    // The feeder itself repeats.
    if (page.mode === PROCESSING_MODE.LASER_CONVEYOR_FEEDER)
      for (const display of page.displays.values())
        for (const record of Object.values(display.data)) Object.assign(activeSet(record) ?? {}, { repeat: 1 })
    return page
  }

  // Elements

  get elements(): ElementInfo[] {
    return this.selection
  }
  set elements(elements: ElementInfo[]) {
    this.selection = elements
    const { page } = this
    if (!page) return
    const makeRecord = this.defaultsOf(this.currentId)
    for (const element of elements) page.displays[element.id] ??= makeRecord(element)
  }

  protected get selected(): [id: string, record: DisplayProcessData][] {
    return this.selection.flatMap(({ id }) => {
      const record = this.page?.displays[id]
      return record ? [[id, record] as [string, DisplayProcessData]] : []
    })
  }

  /** The types in which the open page's elements are processed, but for those that are left out. */
  get types(): string[] {
    const records = (this.shown?.elementIds() ?? []).flatMap((id) => this.page?.displays[id] ?? [])
    return [...new Set(records.flatMap((record) => (record.processIgnore ? [] : record.processingType)))].sort()
  }

  deleteDisplays(ids: string[]): void {
    for (const id of ids) delete this.page?.displays[id]
  }

  getSingleElementProcessingTypes(): ProcessingTypeOption[] {
    if (this.selection.length !== 1 || !this.page) return []
    return this.getProcessingTypes({ mode: this.page.mode, imageType: imageTypeOf(this.selection[0].type) })
  }

  getCurrentElementsProcessing(): string[] {
    return [...new Set(this.selected.map(([, { processingType }]) => processingType).filter(Boolean))]
  }

  getCurrentProcessing(record: ProcessTypeData | undefined, mode: string) {
    return { materialType: record?.materialType, planType: record?.planType, mode, ...activeSet(record) }
  }

  /** The selection's values together; those in which elements differ are null. */
  getProcessDataValues(): FormValues {
    const merged: FormValues = {}
    this.selected.forEach(([, display], i) => {
      const record = currentTypeData(display)
      const values: FormValues = {
        processIgnore: display.processIgnore,
        processingType: display.processingType,
        materialType: record?.materialType ?? '',
        planType: record?.planType ?? '',
        ...activeSet(record),
      }
      if (values.bitmapMode === 'Grayscale') values.bitmapMode = 'grayscale'
      for (const [key, value] of Object.entries(values)) {
        if (i === 0 || !(key in merged)) merged[key] = value
        else if (JSON.stringify(merged[key]) !== JSON.stringify(value)) merged[key] = null
      }
    })
    return merged
  }

  getSaveParamValues(): ElementValues {
    const {
      processIgnore: _ignore,
      processingType: _type,
      materialType: _material,
      ...values
    } = this.getProcessDataValues()
    return values
  }

  // Materials and presets

  getOfficialMaterial(id = this.currentId): MaterialEntry | undefined {
    return this.officialMaterials[id]
  }
  setOfficialMaterial(pageId: string, material: MaterialEntry): void {
    this.officialMaterials[pageId] = material
  }

  addPresets(presets: readonly ProcessingParamPreset[]): void {
    for (const preset of presets) this.presets[preset.id] = preset
  }

  getCustomProcessData(id: string): ElementValues {
    const preset = this.presets[id]
    if (!preset) return {}
    return pickKeys(preset.data, Object.keys(this.getDefaultElementValues()[preset.processingType] ?? {}))
  }

  // Defaults

  /** The record of a new page. The canvas learns with which values its elements begin. */
  createPage(id: string, initial: { mode?: string; data?: PageForm } = {}): CanvasProcessData {
    const mode = initial.mode || PROCESSING_MODE.LASER_PLANE
    this.applyPageConfig(id, mode)
    return {
      mode,
      data: {
        ...structuredClone(this.providers.deviceDataValues?.[mode] ?? {}),
        ...pickKeys(initial.data, CARRIED_FORM_KEYS),
      },
      displays: emptyRecord(),
    }
  }

  /** How a new element of a page is processed. */
  createDisplayRecord(pageId: string, element: ElementInfo): DisplayProcessData {
    const page = this.pages[pageId]
    const mode = page?.mode ?? PROCESSING_MODE.LASER_PLANE
    const imageType = imageTypeOf(element.type)
    const isFill = !!element.isFill
    const wanted = this.getProcessingTypes({ mode, imageType }).find(
      (option) => option.value === element.processingType && !!option.isFill === isFill,
    )
    const record: DisplayProcessData = {
      isFill,
      type: element.type,
      processingType: wanted?.value ?? this.getDefaultProcessingType(mode, imageType, isFill),
      data: this.defaultTypeRecords(imageType),
      processIgnore: !!element.processIgnore,
    }
    const material = page?.data.material ? this.officialMaterials[pageId] : undefined
    if (!material?.id) return record
    const defaults = this.getDefaultElementValues()
    for (const type of Object.keys(material.processingData ?? {})) {
      const typeRecord = record.data[type]
      const { planType, data } = this.getRecommendParamValues({
        processingType: type,
        processingData: material.processingData,
        planType: typeRecord?.planType ?? this.getDefaultPlanType(type),
        filterPlanTypeData: this.getCurrentProcessing(typeRecord, mode),
      })
      const own = defaults[type] ?? {}
      const official = { ...structuredClone(own), ...pickKeys(data, Object.keys(own)) }
      record.data[type] = { materialType: 'official', planType, parameter: { ...typeRecord?.parameter, official } }
    }
    return record
  }

  /** Makes default records for many elements of a page. What is the same for like elements is found out once. */
  protected defaultsOf(pageId: string): (element: ElementInfo) => DisplayProcessData {
    const known = new Map<string, DisplayProcessData>()
    return (element) => {
      const { type, isFill, processingType, processIgnore } = element
      const kind = [type, !!isFill, processingType, !!processIgnore].join()
      const record = known.get(kind) ?? this.createDisplayRecord(pageId, element)
      known.set(kind, record)
      return copyRecord(record)
    }
  }

  /** One record for each type that a picture or a vector may take on this machine. */
  protected defaultTypeRecords(imageType: string): Record<string, ProcessTypeData> {
    const offered = new Set(this.getProcessingTypes({ imageType }).map(({ value }) => value))
    return Object.fromEntries(
      Object.entries(this.getDefaultElementValues())
        .filter(([type]) => offered.has(type))
        .map(([type, defaults]) => [
          type,
          {
            materialType: 'customize',
            planType: this.getDefaultPlanType(type),
            parameter: { customize: structuredClone(defaults) },
          },
        ]),
    )
  }

  // The canvas follows

  protected applyPageConfig(id: string, mode: string): void {
    const options = this.getProcessingTypes({ mode })
    this.shown?.setDefaults(id, {
      enableFill: options.some(({ isFill }) => isFill),
      ...(PROCESSING_TYPE_DISPLAY_CONFIG[options[0]?.value] ?? PROCESSING_TYPE_DISPLAY_CONFIG.VECTOR_ENGRAVING),
    })
  }

  protected showConfigs(configs: DisplayConfigEntry[], pageId?: string): void {
    if (configs.length) this.shown?.updateElements(configs, pageId)
  }

  protected typesFor(mode: string, type: string, isFill: boolean): { offered: string[]; standIn: string } {
    const imageType = imageTypeOf(type)
    const offered = this.getProcessingTypes({ mode, imageType }).map(({ value }) => value)
    return { offered, standIn: this.getDefaultProcessingType(mode, imageType, isFill) }
  }

  /** None of a page's elements keeps a type that it can't have any more. */
  protected fitTypes(
    pageId: string,
    typesOf: (element: DisplayProcessData) => { offered: string[]; standIn: string },
    elements = Object.entries(this.pages[pageId].displays),
  ): void {
    const changed = elements.filter(([, element]) => {
      const { offered, standIn } = typesOf(element)
      return fitType(element, offered, standIn)
    })
    this.showConfigs(
      changed.map(([id, { processingType }]) => this.configFor(id, processingType)),
      pageId,
    )
    this.emit(
      DATA_SOURCE_EVENTS.TYPES_REPLACED,
      changed.map(([, element]) => element),
    )
  }

  protected configFor(id: string, type: string): DisplayConfigEntry {
    return { id, config: { ...PROCESSING_TYPE_DISPLAY_CONFIG[type] } }
  }

  /** Lets an element burn no faster than the machine can in its type. */
  updateSpeed(form: OpenForm, record: DisplayProcessData): void {
    const { getSpeedScope } = this.providers
    const options = this.getProcessingTypes({ mode: form.mode, imageType: imageTypeOf(record.type) })
    if (!options.length || !getSpeedScope) return
    const max = getSpeedScope(form, { processingType: record.processingType })?.max
    for (const values of Object.values(currentTypeData(record)?.parameter ?? {})) {
      if (!values) continue
      values.speed ??= 1
      if (max !== undefined) values.speed = Math.min(values.speed, max)
    }
  }
}
