import { clamp } from 'es-toolkit'
import { isItemVisible, resolveFields, type FormItem, type FormValues } from '@/kit'
import type { Machine } from '../../machine/machine'
import { pageFields } from './field-groups'

/** Sizes of the object and its distance to the head: another value in their place would be wrong, too. */
const MEASURED: readonly string[] = ['thickness', 'diameter', 'perimeter', 'focalLength', 'focalLen']

/** Values were converted and rounded on their way into the form (mm). */
const ROUNDING = 0.05

/** A value of a page's form that lies outside the range of its field. */
export interface Misfit {
  readonly name: string
  /** Message key. */
  readonly label: string
  /** The value in its place; nothing for what has to be measured anew. */
  readonly value: number | null
}

/** The fields that the user sees, also those within groups, which may have the label for them. */
const visibleFields = (items: readonly FormItem[], values: FormValues, label = ''): FormItem[] =>
  items.flatMap((item) => {
    if (!isItemVisible(item.visible, values)) return []
    const own: FormItem = { ...item, label: item.label || label }
    return item.childs ? visibleFields(item.childs, values, own.label) : [own]
  })

/** The page's fields on this machine: what they offer and between which limits. */
export const fieldsOfPage = ({ model, info }: Machine, form: FormValues) =>
  model.pageFields ? (model.pageFields(form, info)[form.mode] ?? []) : pageFields(form)

/** Whether the user sees a value of the page's form. Others may be left from another attachment. */
export const isFieldShown = (machine: Machine, form: FormValues, ...names: string[]): boolean =>
  visibleFields(resolveFields(fieldsOfPage(machine, form), form), form).some(({ name = '' }) => names.includes(name))

/** Values can outlive the ranges in which they were chosen: another mode, machine or attachment has others. */
export function findMisfits(machine: Machine, form: FormValues): Misfit[] {
  const fields = resolveFields(fieldsOfPage(machine, form), form)
  return visibleFields(fields, form).flatMap(({ name = '', label = '', widgetAttrs: { min, max } = {} }) => {
    const value: unknown = form[name]
    if (typeof value !== 'number') return []
    const nearest = clamp(value, min ?? -Infinity, max ?? Infinity)
    if (Math.abs(nearest - value) < ROUNDING) return []
    return { name, label, value: MEASURED.includes(name) ? null : nearest }
  })
}
