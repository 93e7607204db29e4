import type { OpenForm } from '@/extension-framework/job/values'

export type ParamSet = Record<string, any>

/** How an element burns in one processing type. */
export interface ProcessTypeData {
  /** "customize", "official" or the id of a preset. */
  materialType: string
  planType: string
  parameter: { customize?: ParamSet; official?: ParamSet }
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
  data: ParamSet
  displays: Record<string, DisplayProcessData>
  /** What the machine's model keeps with the page; no file holds it. */
  customData?: ParamSet
}

/** A page as jobs and project files take it: a copy, with the form under its mode and the displays in order. */
export interface WrappedPage {
  mode?: string
  data: Record<string, ParamSet>
  displays: Map<string, DisplayProcessData>
}

export interface ProcessingTypeOption {
  value: string
  isFill?: boolean
  imageType?: string
  modes?: string[]
  processHead?: string[]
  planType?: string[]
  filterPlanType?(records: ParamSet[], filter: ParamSet): ParamSet[]
  [field: string]: any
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
  processingData?: Record<string, ParamSet[]>
  justUpdateProcessingData?: boolean
  isCustom?: boolean
  [field: string]: any
}

export interface ProcessingParamPreset {
  id: string
  name: string
  processingType: string
  data: ParamSet
  [field: string]: any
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

/** What the active machine offers. */
export interface DataSourceProviders {
  deviceDataValues: Record<string, ParamSet>
  elementDataValues: Record<string, ParamSet> | (() => Record<string, ParamSet>)
  getSpeedScope?: (form: OpenForm, element: { processingType: string }) => { min?: number; max?: number } | undefined
  getProcessingTypes?: (filter?: { mode?: string; imageType?: string }) => ProcessingTypeOption[]
}

export const DATA_SOURCE_EVENTS = {
  /** Values changed outside the forms. */
  UPDATE_FORM_DATA: 'UPDATE_FORM_DATA',
  /** A material gave elements another head. */
  KNIFE_COMBINE_MATERIAL_TOAST: 'KNIFE_COMBINE_MATERIAL_TOAST',
  SET_CURVE_PREVIEW_DISABLED: 'SET_CURVE_PREVIEW_DISABLED',
  /** This data source is about to be discarded. */
  RESET: 'reset',
} as const
