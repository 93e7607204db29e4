import type { KeptWithPage } from '@/extension-framework/job/job'
import type { ElementValues, OpenForm, PageForm } from '@/extension-framework/job/values'

/** How an element burns in one processing type. */
export interface ProcessTypeData {
  /** "customize", "official" or the id of a preset. */
  materialType: string
  planType: string
  parameter: { customize?: ElementValues; official?: ElementValues }
}

export interface DisplayProcessData {
  type: string
  isFill: boolean
  processingType: string
  processIgnore: boolean
  processHead?: string
  data: Record<string, ProcessTypeData>
}

export interface CanvasProcessData {
  mode: string
  /** Values of the mode's form. */
  data: PageForm
  displays: Record<string, DisplayProcessData>
  /** What the machine's model keeps with the page. Of all that a file holds only the axis. */
  customData?: KeptWithPage
}

/** A page as jobs and project files take it: a copy, with the form under its mode and the displays in order. */
export interface WrappedPage {
  mode?: string
  data: Record<string, PageForm>
  displays: Map<string, DisplayProcessData>
  /** Where the middle of a turned object lies, once that was measured or shown (mm). */
  axis?: number
}

export interface ProcessingTypeOption {
  value: string
  isFill?: boolean
  imageType?: string
  modes?: string[]
  processHead?: string[]
  planType?: string[]
  filterPlanType?(records: readonly ElementValues[], filter: ElementValues): readonly ElementValues[]
}

/** An element that the canvas reports. */
export interface ElementInfo {
  id: string
  type: string
  isFill?: boolean
  sourceId?: string
  isCompoundPath?: boolean
  processIgnore?: boolean
  processingType?: string
}

export interface MaterialEntry {
  id: number
  thickness?: number | null
  diameter?: number | null
  perimeter?: number | null
  /** Recommended values by processing type. */
  processingData?: Record<string, readonly ElementValues[]>
  justUpdateProcessingData?: boolean
  /** It is chosen anew for the object that lies there, whose measures stay. */
  isSameObject?: boolean
  isCustom?: boolean
  name?: string | { zh?: string; en?: string }
  /** Its address. */
  image?: string
  /** It gives off poisonous smoke, or sets fire easily. */
  isDangerous?: boolean
  isMirror?: boolean
  /** How strongly it wants the smoke to be taken away. */
  fanGear?: number
  purifierGear?: number
  /** Watts of the lasers for which it is. */
  power?: number | number[]
}

export interface ProcessingParamPreset {
  id: string
  name: string
  processingType: string
  data: ElementValues
}

export interface DisplayConfigEntry {
  id: string
  config: Partial<{ isFill: boolean; fillColor: number; lineColor: number }>
}

/** What the canvas shows of the pages: without an id, the open one. */
export interface ShownPages {
  elementIds(): string[]
  /** Sets with which values new elements begin. */
  setDefaults(pageId: string, config: DisplayConfigEntry['config'] & { enableFill: boolean }): void
  updateElements(changes: DisplayConfigEntry[], pageId?: string): void
  updateSelected(config: DisplayConfigEntry['config']): void
}

/** What an element starts with in each processing type. */
export type ElementDefaults = Readonly<Record<string, ElementValues>>

/** What the active machine offers. */
export interface DataSourceProviders {
  deviceDataValues: Readonly<Record<string, PageForm>>
  elementDataValues: ElementDefaults | (() => ElementDefaults)
  getSpeedScope?: (form: OpenForm, element: { processingType: string }) => { min?: number; max?: number } | undefined
  getProcessingTypes?: (filter?: { mode?: string; imageType?: string }) => ProcessingTypeOption[]
}

export const DATA_SOURCE_EVENTS = {
  /** Values changed outside the forms. */
  UPDATE_FORM_DATA: 'UPDATE_FORM_DATA',
  /** A material gave elements another head. */
  KNIFE_COMBINE_MATERIAL_TOAST: 'KNIFE_COMBINE_MATERIAL_TOAST',
  /** A mode or a laser lacks the types of elements, and gave them others. */
  TYPES_REPLACED: 'TYPES_REPLACED',
  SET_CURVE_PREVIEW_DISABLED: 'SET_CURVE_PREVIEW_DISABLED',
  /** This data source is about to be discarded. */
  RESET: 'reset',
} as const
