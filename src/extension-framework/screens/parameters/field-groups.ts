import { layout, resolveFields, type FormItem, type FormValues } from '@/kit'
import { PROCESSING_MODE, PROCESSING_TYPE as TYPE } from '@/common/enums'
import { isEqual, mapValues } from 'es-toolkit'
import { withHelp } from './camera-fields'

type FieldList = readonly (string | FormItem)[]
/** Fields that a model offers in each processing type, or in each mode. */
export type FieldsMap = Record<string, FieldList | undefined>

interface FieldGroups {
  /** The switch that leaves elements out of the job. */
  ignore: FormItem[]
  /** Processing type and parameter set. */
  type: FormItem[]
  other: FormItem[]
}

const LINE = ['processIgnore', 'processingType', 'materialType', 'power', 'speed', 'repeat']
/** The fields of elements for a laser. */
export const ELEMENT_FIELDS: FieldsMap = {
  [TYPE.VECTOR_ENGRAVING]: LINE,
  [TYPE.VECTOR_CUTTING]: LINE,
  [TYPE.FILL_VECTOR_ENGRAVING]: [...LINE, 'density', 'bitmapScanMode'],
  [TYPE.BITMAP_ENGRAVING]: [...LINE, 'bitmapMode', 'density', 'bitmapScanMode'],
}

/** Bridges that hold a cut part where it lies. */
export const TAB_FIELDS: FieldList = [
  'enableBreakPoint',
  'breakPointMode',
  'breakPointCount',
  'breakPointDistance',
  'breakPointSize',
  'breakPointPower',
]

/**
 * The focus can lie up to so many millimetres inside the material: thick pieces are then cut through more easily. A
 * page of the help tells more.
 */
export const dropFields = (most: number, help: string): FieldList => [
  withHelp(
    { name: 'cuttingDrop', label: 'device.bz1.cutting_drop', widget: 'switch', inline: true },
    { text: 'device.bz1.cutting_drop_tip', button: { label: 'device.processing_attrs.know_more', href: help } },
  ),
  {
    name: 'cuttingDropValue',
    label: 'device.bz1.cutting_drop_distance',
    widget: 'number',
    inline: true,
    visible: ({ cuttingDrop }) => !!cuttingDrop,
    widgetAttrs: { min: 1, max: most, digits: 0, allowEmpty: false, unit: 'mm', parentEle: '.q-form' },
  },
]

/** Leaves out the passes, for machines whose material passes under the laser only once. */
export const passOnce = (fieldsMap: FieldsMap): FieldsMap =>
  mapValues(fieldsMap, (fields) =>
    fields?.map((field): string | FormItem => (field === 'repeat' ? { name: 'repeat', disabled: true } : field)),
  )

/** The fields of a page that holds these values. */
export const pageFields = (values: FormValues): FieldList => [
  'mode',
  'material',
  ...('isProcessByLayer' in values ? ['pathPlanningGroup'] : 'processPath' in values ? ['processPath'] : []),
]

/** A group without a name goes by that of its first field. */
const nameOf = (field: string | FormItem): string =>
  typeof field === 'string' ? field : (field.name ?? field.childs?.[0]?.name ?? '')

export interface GroupingRequest {
  /** Distinct processing types of the selection. */
  types: readonly string[]
  fieldsMap: FieldsMap
  values: FormValues
  /** Names of the fields that decide about the others. */
  typeFieldNames?: (type: string) => readonly string[] | undefined
}

const TYPE_FIELDS = ['processingType', 'materialType']
/** Fields that come first on phones, in this order. */
const PHONE_ORDER = ['processHead', 'laser', 'brush', 'press', ...TYPE_FIELDS]

/** The fields that all selected elements have in common, in the order of the first type. */
export function groupFields({ types, fieldsMap, values, typeFieldNames }: GroupingRequest): FieldGroups {
  const namesOf = (type: string) => typeFieldNames?.(type) ?? TYPE_FIELDS
  const lists = types.map((type) => (fieldsMap[type] ?? []).filter((field) => !!field))
  const typeFields = (lists[0] ?? []).filter((field) =>
    types.every(
      (type, i) => namesOf(type).includes(nameOf(field)) && lists[i].some((other) => nameOf(other) === nameOf(field)),
    ),
  )
  const typeNames = typeFields.map(nameOf)
  let fields = resolveFields(types.length === 1 ? lists[0] : ['processIgnore', ...typeFields], values)
  // Below a choice in which the elements differ there is nothing to be set together.
  const mixed = typeNames.slice(0, -1).find((name) => values[name] === null)
  if (mixed)
    fields = fields.slice(
      0,
      Math.max(
        fields.findIndex((field) => nameOf(field) === mixed),
        0,
      ) + 1,
    )

  const isType = (field: FormItem) => typeNames.includes(nameOf(field))
  const type = fields.filter(isType)
  const rank = (field: FormItem) => {
    const place = PHONE_ORDER.indexOf(nameOf(field))
    return place < 0 ? PHONE_ORDER.length : place
  }
  if (layout.value === 'phone') type.sort((a, b) => rank(a) - rank(b))
  return {
    ignore: fields.filter(({ name }) => name === 'processIgnore'),
    type,
    other: fields.filter((field) => field.name !== 'processIgnore' && !isType(field)),
  }
}

/** A value that stands for several different ones is marked. */
export function markMixed(fields: FormItem[], values: FormValues): void {
  for (const field of fields) if (field.label && field.name && values[field.name] === null) field.multiState = true
}

/** Whether nobody has touched the values with which elements begin. */
export const isUntouched = (defaults: FormValues = {}, values: FormValues): boolean =>
  values.materialType === 'customize' && Object.entries(defaults).every(([key, value]) => isEqual(value, values[key]))

/** Fields that choose a tool, with the types in which it works. Where a machine has them, they decide instead. */
const DECIDING: [types: string[], field: string][] = [
  [[TYPE.VECTOR_ENGRAVING, TYPE.BITMAP_ENGRAVING, TYPE.VECTOR_CUTTING, TYPE.FILL_VECTOR_ENGRAVING], 'laser'],
  [[TYPE.ACTIVE_PRESS, TYPE.ACTIVE_PRESS_FILL], 'press'],
  [[TYPE.BRUSH_PAINTING_BLOCK, TYPE.BRUSH_PAINTING_LINE], 'brushData'],
]

/** Elements that differ in what decides about their parameters have none that could be set together. */
export function hasCommonParameters(mode: unknown, values: FormValues): boolean {
  const tool =
    mode === PROCESSING_MODE.FREE_COMBINATION
      ? DECIDING.find(([types]) => types.includes(values.processingType))
      : undefined
  return values[tool?.[1] ?? 'processingType'] !== null
}
