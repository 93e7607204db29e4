/*
 * Builds a component from a list of row descriptions. Its render function sorts the rows into
 * groups, gives each group a card, and has `drawRow` wrap each component in a cell, calling itself
 * for children. Reactive cells in `props` are unwrapped while drawing and not when the form is
 * created, which is what makes the form follow them.
 */
import { groupBy, mapKeys, mapValues, upperFirst } from 'es-toolkit'
import { defineComponent, h, unref, type Component, type Slots, type VNode } from 'vue'
import { Cell, CellGroup, Divider } from '../../components'

type Listeners = Record<string, (...args: any[]) => unknown>

/** One row of a form: any component, with what it is given. */
export interface ComponentDescription {
  component: Component
  /** Values may be reactive cells; a true "hidden" takes the row away. */
  props?: Record<string, unknown>
  events?: Listeners
  emits?: Listeners
  slots?: Record<string, unknown>
  children?: ComponentDescription[]
  attrs?: Record<string, unknown>
  cellProps?: Record<string, unknown>
  /**
   * Spread onto the cell as they stand, unlike `events`, so a key has to read `onClick` already
   * and not `click`.
   */
  cellEvents?: Record<string, unknown>
  cellSlots?: Record<string, unknown>
  showDivider?: boolean
  /** Rows of one group share a card. */
  group?: string
}

/**
 * Vue takes listeners as props with an "on" prefix: `click` becomes `onClick`, and
 * `update:modelValue` becomes `onUpdate:modelValue`.
 */
const toListeners = (events: Listeners = {}) => mapKeys(events, (_, name) => `on${upperFirst(`${name}`)}`)
const toSlots = (slots: Record<string, unknown> = {}) =>
  mapValues(slots, (content) => (typeof content === 'function' ? content : () => content)) as Slots

/**
 * `isTop` is false for children, so no dividers are drawn between nested rows.
 */
function drawRow(row: ComponentDescription, isLast: boolean, isTop: boolean): VNode | null {
  const { component, children = [], showDivider = true } = row
  // A tag name such as 'div' is refused as well, since a string is neither an object nor a
  // function.
  if (!component || !['object', 'function'].includes(typeof component)) throw new Error('Invalid component provided')
  const properties = mapValues(row.props ?? {}, unref)
  if (properties.hidden === true) return null
  // Later spreads win: `attrs` over `emits`, `emits` over `events`, and those over `props`. In the
  // same way a `default` in `slots` replaces the children.
  const content = () =>
    h(
      component,
      { ...properties, ...toListeners(row.events), ...toListeners(row.emits), ...row.attrs },
      {
        ...(children.length && {
          default: () => children.map((child, index) => drawRow(child, index === children.length - 1, false)),
        }),
        ...toSlots(row.slots),
      },
    )
  return h('div', [
    h(
      Cell,
      { clickable: false, class: 'cell-item', ...row.cellProps, ...row.cellEvents },
      { default: content, ...toSlots(row.cellSlots) },
    ),
    isTop && showDivider && !isLast && h(Divider),
  ])
}

/** A form of any components, which follows the reactive cells in its list. */
export const createVrkForm = (list: readonly ComponentDescription[]): Component =>
  defineComponent({
    name: 'VrkForm',
    inheritAttrs: false,
    // Rows without a group share the key "undefined" and so one card. Cards stand in the order in
    // which their groups first appear, except that names like "2" come first, as integer keys do
    // in an object.
    setup: () => () =>
      h(
        'div',
        Object.entries(groupBy(list, ({ group }) => `${group}`)).map(([group, rows]) =>
          h('div', { class: 'vrk-form', key: group }, [
            h(CellGroup, { inset: true }, () =>
              rows.map((row, index) => drawRow(row, index === rows.length - 1, true)),
            ),
          ]),
        ),
      ),
  })
