import { resolveFields, type FormItem, type FormValues } from '@/kit'
import { isEqual } from 'es-toolkit'

export type FieldList = readonly (string | FormItem)[]
/** What a model offers in each processing type, or in each mode. */
export type FieldsMap = Record<string, FieldList | undefined>

export interface FieldGroups {
  /** The switch that leaves elements out of the job. */
  ignore: FormItem[]
  /** Processing type and parameter set. */
  type: FormItem[]
  other: FormItem[]
}

const nameOf = (field: string | FormItem) => (typeof field === 'string' ? field : (field.name ?? ''))

export interface GroupingRequest {
  /** Distinct processing types of the selection. */
  types: readonly string[]
  fieldsMap: FieldsMap
  values: FormValues
  /** Names of the fields that decide about the others. */
  typeFieldNames?: (type: string) => readonly string[]
}

/** The fields that all selected elements have in common, in the order of the first type. */
export function groupFields({ types, fieldsMap, values, typeFieldNames }: GroupingRequest): FieldGroups {
  const namesOf = (type: string) => typeFieldNames?.(type) ?? ['processingType', 'materialType']
  const lists = types.map((type) => (fieldsMap[type] ?? []).filter((field) => !!field))
  const typeNames = (lists[0] ?? [])
    .map(nameOf)
    .filter((name) =>
      types.every((type, i) => namesOf(type).includes(name) && lists[i].some((f) => nameOf(f) === name)),
    )
  const wanted = types.length === 1 ? lists[0] : ['processIgnore', ...typeNames]
  let fields = resolveFields(wanted, values)
  // Below a choice in which the elements differ there is nothing to be set together.
  for (const name of typeNames.slice(0, -1)) {
    if (values[name] !== null) continue
    fields = fields.slice(0, fields.findIndex((field) => field.name === name) + 1)
    break
  }
  const isType = ({ name = '' }: FormItem) => typeNames.includes(name)
  return {
    ignore: fields.filter(({ name }) => name === 'processIgnore'),
    type: fields.filter(isType),
    other: fields.filter((field) => field.name !== 'processIgnore' && !isType(field)),
  }
}

/** A value that stands for several different ones is marked. */
export function markMixed(fields: FormItem[], values: FormValues): void {
  for (const field of fields)
    if (field.label && field.name && values[field.name] === null) Object.assign(field, { multiState: true })
}

/** Nobody has touched the values with which elements begin. */
export const isUntouched = (defaults: FormValues = {}, values: FormValues): boolean =>
  values.materialType === 'customize' && Object.entries(defaults).every(([key, value]) => isEqual(value, values[key]))
