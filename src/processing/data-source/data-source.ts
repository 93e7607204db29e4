/*
 * Builds the pages of processing values when elements arrive in bulk: from a saved project, for
 * another machine, from the canvas or from a generator. A page holds the form of its mode and a
 * record per element id, with values by processing type and the type in use. Opening a project
 * mends the saved records, swaps in the new pages and only then has setDisplays make the records
 * that were not saved. Providers, pages and single edits are inherited, and the methods here work
 * on that shared state.
 */
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { PROCESSING_MODES_BY_MODEL } from '@/common/models'
import type { OpenForm, PageForm } from '@/extension-framework/job/values'
import { DataSourceEdit } from './data-source-edit'
import { emptyRecord, imageTypeOf, pickKeys, PROCESSING_TYPE_DISPLAY_CONFIG } from './records'
import { copyReplacedType, fitType } from './replaced-types'
import type {
  CanvasProcessData,
  DisplayConfigEntry,
  DisplayProcessData,
  ElementInfo,
  MaterialEntry,
  ProcessingParamPreset,
  WrappedPage,
} from './types'

export interface AddedDisplays {
  sourceCanvasId: string
  targetCanvasId: string
  displayJSONs: ElementInfo[]
}

/**
 * Older files know only whether a job goes by layer. Models that came later have none. What the mode begins with tells
 * whether it plans its paths at all.
 */
export function applyPathPlanningDefaults(form: PageForm, model: string, mode: string, usual: PageForm = {}): void {
  const planned = PROCESSING_MODES_BY_MODEL[model]
  if (!planned) return
  const isPlanned = planned.includes(mode as never)
  // The usual values decide first, and the model's list only when they are silent. An unplanned
  // mode then overrides even a plan that was saved.
  if ((usual.pathPlanning ?? (isPlanned ? 'auto' : 'noSupport')) === 'noSupport') {
    form.pathPlanning = 'noSupport'
    form.fillPlanning = 'separate'
    return
  }
  if (form.pathPlanning && form.pathPlanning !== 'noSupport') return
  if (!isPlanned) {
    // Deleted, not set to undefined: setProjectData spreads the form over the usual values, and a
    // key that is present would hide them.
    delete form.pathPlanning
    delete form.fillPlanning
    return
  }
  // A form without processPath counts as auto. A value other than auto or layer leaves the form as
  // it is.
  const { processPath = 'auto' } = form
  if (processPath === 'auto') {
    form.pathPlanning = 'auto'
    form.fillPlanning = 'group'
    form.isProcessByLayer = false
    form.dreedyTsp = false
  }
  if (processPath === 'layer') {
    form.pathPlanning = 'custom'
    form.fillPlanning = 'separate'
    form.isProcessByLayer = true
    form.dreedyTsp = false
  }
}

/** The processing data of the open project. */
export class DataSource extends DataSourceEdit {
  /** Takes over the processing data of a project that is opened. */
  setProjectData(
    saved: Map<string, WrappedPage>,
    pageList: { id: string; displays: ElementInfo[] }[],
    presets: ProcessingParamPreset[],
    model = '',
  ): void {
    const pages = emptyRecord<CanvasProcessData>()
    const missing: AddedDisplays[] = []
    const presetIds = new Set(presets.map(({ id }) => id))
    // Mending writes into the records, so it works on a clone and the caller's map stays as it
    // was.
    for (const [id, { mode: savedMode, data, displays, axis }] of structuredClone(saved)) {
      const mode = savedMode ?? PROCESSING_MODE.LASER_PLANE
      const form = data?.[mode] ?? {}
      const usual = structuredClone(this.providers.deviceDataValues?.[mode] ?? {})
      applyPathPlanningDefaults(form, model, mode, usual)
      const shown = new Map(pageList.find((page) => page.id === id)?.displays.map((display) => [display.id, display]))
      const records = emptyRecord<DisplayProcessData>()
      for (const [displayId, record] of displays) {
        const display = shown.get(displayId)
        if (!display) continue
        records[displayId] = this.repairRecord(record, display, mode, presetIds)
        // Needs the mended record, because restoreSpeeds reads the parameter of each type and
        // would fail where it is absent.
        this.restoreSpeeds({ mode, ...form }, records[displayId])
      }
      pages[id] = {
        mode,
        data: { ...usual, ...form },
        displays: records,
        ...(axis !== undefined && { customData: { axis } }),
      }
      const displayJSONs = [...shown.values()].filter((display) => !records[display.id])
      missing.push({ sourceCanvasId: id, targetCanvasId: id, displayJSONs })
      this.applyPageConfig(id, mode)
    }
    this.pages = pages
    // setDisplays looks its page up in this.pages and returns silently without it, so this has to
    // follow the assignment.
    for (const request of missing) this.setDisplays(request)
  }

  /** Makes a stored record fit its element and what the machine offers. */
  private repairRecord(
    record: DisplayProcessData,
    display: ElementInfo,
    mode: string,
    presetIds: Set<string>,
  ): DisplayProcessData {
    const imageType = imageTypeOf(display.type)
    const options = this.getProcessingTypes({ mode, imageType })
    const defaults = this.getDefaultElementValues()
    // A record without values gets the defaults of all types and leaves early, as there is nothing
    // to mend.
    if (!Object.keys(record.data ?? {}).length) {
      record.data = Object.fromEntries(
        Object.entries(defaults).map(([type, customize]) => [
          type,
          { materialType: 'official', planType: 'official', parameter: { customize: structuredClone(customize) } },
        ]),
      )
      record.processingType = this.getDefaultProcessingType(mode, imageType, record.isFill)
      record.processIgnore = false
      return record
    }
    const isOffered = options.some(({ value }) => value === record.processingType)
    // When the mode offers nothing for this kind of image, the saved type stays.
    if (options.length && !isOffered) {
      record.processingType = options[0].value
      record.isFill = !!PROCESSING_TYPE_DISPLAY_CONFIG[record.processingType]?.isFill
    }
    if (imageType === 'VECTOR') {
      // For vectors the canvas has the last word on filling. An element saved as VECTOR_ENGRAVING
      // but filled now gets the first filled option.
      const isFill = !!display.isFill
      const fitting = options.filter((option) => !!option.isFill === isFill)
      if (fitting.length && !fitting.some(({ value }) => value === record.processingType))
        record.processingType = fitting[0].value || PROCESSING_TYPE.VECTOR_ENGRAVING
      record.isFill = isFill
    }
    // A type that the element may have come to needs its values, or there is no job.
    const known = Object.entries(record.data).filter(([, values]) => values)
    // Saved values win over the defaults. Empty entries are filtered out first, or they would hide
    // the default of their type.
    record.data = { ...this.defaultTypeRecords(imageType), ...Object.fromEntries(known) }
    // Read before the loop, which may set the flag itself. Where only the types carry it, one true
    // is enough to ignore the element; a flag on the record wins over them.
    const hadFlag = record.processIgnore !== undefined
    for (const [type, typeRecord] of Object.entries(record.data)) {
      const { materialType } = typeRecord
      // Any other value is taken for the id of a preset, and without that preset the type falls
      // back to the user's own values.
      if (materialType !== 'customize' && materialType !== 'official' && !presetIds.has(materialType))
        typeRecord.materialType = 'customize'
      const old = typeRecord as { processIgnore?: boolean }
      if (old.processIgnore && !hadFlag) record.processIgnore = true
      delete old.processIgnore
      typeRecord.parameter ??= {}
      const { parameter } = typeRecord
      // Adds only the keys that are absent: a stored power of 33 with defaults of 10 and 80
      // becomes power 33 and speed 80.
      for (const key of ['customize', 'official'] as const)
        if (parameter[key]) parameter[key] = { ...structuredClone(defaults[type] ?? {}), ...parameter[key] }
    }
    record.processIgnore = !!record.processIgnore
    return record
  }

  /** Versions before this one could save elements with a speed of 0, at which no machine moves. */
  private restoreSpeeds(form: OpenForm, record: DisplayProcessData): void {
    const defaults = this.getDefaultElementValues()
    let isRestored = false
    // The comparison also catches null, NaN and negative speeds, while an undefined one is left.
    // The replacement is the type's default speed, or 1 if it has none.
    for (const [type, { parameter }] of Object.entries(record.data))
      for (const values of Object.values(parameter))
        if (values?.speed !== undefined && !(values.speed > 0)) {
          values.speed = defaults[type]?.speed ?? 1
          isRestored = true
        }
    if (isRestored) this.updateSpeed(form, record)
  }

  /** Makes all pages anew for another machine. `materialsOf` tells what its materials recommend in a mode. */
  resetData(
    entries: { id: string; mode?: string; data?: PageForm; displays: ElementInfo[] | Map<string, ElementInfo> }[],
    materialsOf: (mode: string) => readonly MaterialEntry[] = () => [],
  ): void {
    const pages = emptyRecord<CanvasProcessData>()
    for (const { id, mode, data, displays } of entries) {
      // A mode that the new machine does not know is dropped together with its form.
      const isKnown = mode && this.providers.deviceDataValues?.[mode]
      const page = this.createPage(id, isKnown ? { mode, data } : {})
      // The elements' defaults look at their page and its material.
      this.pages[id] = page
      const { material: chosen } = page.data
      // Undefined when no material is chosen or the list for this mode lacks it, so nothing is
      // recommended.
      this.officialMaterials[id] = chosen ? materialsOf(page.mode).find((entry) => entry.id === chosen) : undefined
      const elements = displays instanceof Map ? [...displays].map(([key, value]) => ({ ...value, id: key })) : displays
      const makeRecord = this.defaultsOf(id)
      for (const element of elements) {
        const record = makeRecord(element)
        this.updateSpeed({ mode: page.mode, ...page.data }, record)
        page.displays[element.id] = record
      }
      pages[id] = page
    }
    this.pages = pages
  }

  /** Elements that the canvas has added: copies keep the values of what they were copied from. */
  setDisplays({ sourceCanvasId, targetCanvasId, displayJSONs }: AddedDisplays): void {
    const target = this.pages[targetCanvasId]
    if (!target) return
    const source = this.pages[sourceCanvasId]
    const configs: DisplayConfigEntry[] = []
    const makeRecord = this.defaultsOf(targetCanvasId)
    for (const display of displayJSONs) {
      // An existing record is not overwritten, so a repeated request or id changes nothing.
      if (target.displays[display.id]) continue
      const { sourceId = '' } = display
      // The source page may be gone or lack the element; then an original on the target page
      // serves.
      const copied = source?.displays[sourceId] ?? target.displays[sourceId]
      const record = copied ? structuredClone(copied) : makeRecord(display)
      // Lets the copy return to the type that a mode took from its original.
      if (copied) copyReplacedType(copied, record)
      if (copied && source && source !== target) this.adoptRecord(record, display, source, target)
      // Comes after the adoption, which can change the type.
      configs.push(this.configFor(display.id, record.processingType))
      this.updateSpeed({ mode: target.mode, ...target.data }, record)
      target.displays[display.id] = record
    }
    this.showConfigs(configs, targetCanvasId)
  }

  /** Fits a record that comes from another page. */
  private adoptRecord(
    record: DisplayProcessData,
    display: ElementInfo,
    source: CanvasProcessData,
    target: CanvasProcessData,
  ): void {
    const { mode } = target
    const { offered, standIn } = this.typesFor(mode, display.type, !!display.isFill)
    fitType(record, offered, standIn)
    const from = source.data.material || 0
    const to = target.data.material || 0
    if (from === to) return
    const { processingData = {} } = this.getOfficialMaterial() ?? {}
    for (const [type, typeRecord] of Object.entries(record.data)) {
      if (to === 0) {
        const { customize, official } = typeRecord.parameter
        typeRecord.materialType = 'customize'
        // The order decides: customize with 10 and 80 under official with 90 and 12 gives 90 and
        // 12, and the official set is gone.
        typeRecord.parameter = { customize: { ...customize, ...official } }
      } else if (processingData[type]?.length) {
        const defaults = structuredClone(this.getDefaultElementValues()[type] ?? {})
        typeRecord.materialType = 'official'
        // Takes the first recommendation and only the keys that the defaults have, so its planType
        // does not land among the values.
        typeRecord.parameter.official = { ...defaults, ...pickKeys(processingData[type][0], Object.keys(defaults)) }
      }
    }
  }

  /** Elements that a generator has made: all are processed in one type, but for texts and frames. */
  setBatchDisplays(
    { targetCanvasId, displayJSONs }: Pick<AddedDisplays, 'targetCanvasId' | 'displayJSONs'>,
    processingType: string,
    textIds: string[],
  ): void {
    // The page has to exist already; setDisplays tolerates an unknown one, this method does not.
    const target = this.pages[targetCanvasId]
    const makeRecord = this.defaultsOf(targetCanvasId)
    for (const display of displayJSONs) {
      const record = (target.displays[display.id] ??= makeRecord(display))
      // Not every id in textIds is a text: TEXT elements are filled, and the others, such as
      // frames, are scored.
      const textType =
        display.type === 'TEXT' ? PROCESSING_TYPE.FILL_VECTOR_ENGRAVING : PROCESSING_TYPE.VECTOR_ENGRAVING
      const type = textIds.includes(display.id) ? textType : processingType
      if (record.processingType !== type) this.setProcessingType(display.id, type)
    }
  }

  /** Replaces types that a new laser module lacks. */
  checkProcessingType(): void {
    // Each page is measured by its own mode, so pages other than the current one are fitted too.
    for (const [pageId, { mode }] of Object.entries(this.pages))
      this.fitTypes(pageId, ({ type, isFill }) => this.typesFor(mode, type, isFill))
  }
}
