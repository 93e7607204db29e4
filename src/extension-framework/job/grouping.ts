import { PARAM_SOURCE } from '@/common/enums'
import {
  FILL_TYPES,
  mergeIdFields,
  priorityOf,
  VECTOR_GROUP_TYPES,
  type ElementValues,
  type GroupValues,
} from './values'

/** An element as the canvas hands it out. */
export interface CanvasDataItem {
  id: string
  type: string
  x: number
  y: number
  width: number
  height: number
  visible?: boolean
  isFill?: boolean
  fillRule?: string
  isClosePath?: boolean
  layerTag?: string
  path?: string
  dPath?: string
  imgData?: unknown
  extraPath?: string
  base64?: string
  oWidth?: number
  oHeight?: number
  nonCanvas?: boolean
}

/** Elements that are burnt with one set of parameters. */
export interface ElementGroup {
  params: GroupValues
  items: CanvasDataItem[]
}

export interface DisplayEntry {
  processIgnore?: boolean
  processingType: string
  data: Record<string, { materialType: string; parameter: Record<string, ElementValues | undefined> }>
  keepAlpha?: boolean
}

/** Pages of a project as they were saved. */
export type SavedPages = Map<string, { displays: Map<string, DisplayEntry> }>

/** The parameters that apply to an element: its own set, or the maker's; a preset reads the own one. */
export function parseDisplayConfig(entry: DisplayEntry | undefined): GroupValues {
  if (!entry || !Object.keys(entry).length) throw new Error('display config is empty.')
  const { processIgnore, processingType, data } = entry
  const { materialType, parameter } = data[processingType]
  return { ...(parameter[materialType] ?? parameter[PARAM_SOURCE.CUSTOMIZE]), processIgnore, processingType }
}

interface GroupingOptions {
  byLayer: boolean
  /** Pictures are grouped too. */
  mergesBitmaps: boolean
  layerOrder: readonly string[]
  transform?: (params: GroupValues, id: string) => GroupValues
}

const textOf = (values: unknown[]) => values.join('/')

/** Groups elements with equal parameters and gives each group its layer, priority and merge number. */
export function groupElements(
  canvasData: readonly CanvasDataItem[],
  displays: ReadonlyMap<string, DisplayEntry>,
  { byLayer, mergesBitmaps, layerOrder, transform }: GroupingOptions,
): ElementGroup[] {
  const groups = new Map<string, ElementGroup>()
  const mergeNumbers = new Map<string, number>()
  for (const item of canvasData) {
    const entry = displays.get(item.id)
    // What the user has hidden is not burnt.
    if (!entry || item.visible === false) continue
    let params = parseDisplayConfig(entry)
    if (params.processIgnore) continue
    if (byLayer) params.layerTag = item.layerTag
    if (params.enableKerf) {
      params.isClosePath = item.isClosePath
      if (item.isClosePath) params.id = item.id
    }
    if (transform) params = transform(params, item.id)

    const isFill = FILL_TYPES.includes(params.processingType)
    const isShared = VECTOR_GROUP_TYPES.includes(params.processingType) || (mergesBitmaps && isFill)
    const key = isShared ? textOf(Object.values(params)) : item.id
    const group = groups.get(key)
    if (group) {
      group.items.push(item)
      continue
    }

    if (isFill) {
      const mergeKey = textOf(
        mergeIdFields(params)
          .filter((field) => field in params)
          .map((field) => params[field]),
      )
      if (!mergeNumbers.has(mergeKey)) mergeNumbers.set(mergeKey, mergeNumbers.size + 1)
      params.merge_id = mergeNumbers.get(mergeKey)
    }
    params.layer_id = byLayer ? layerOrder.indexOf(item.layerTag!) + 1 : 1
    params.priority_id = priorityOf(params)
    groups.set(key, { params: { ...params, keepAlpha: entry.keepAlpha }, items: [item] })
  }
  return [...groups.values()]
}
