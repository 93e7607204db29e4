import { mapValues } from 'es-toolkit'
import { cloneVNode, h, type Component, type VNode } from 'vue'
import { Divider } from '../../components'
import type { WidgetDescription } from './description'
import { widgets } from './widgets'

/**
 * The node of a widget. Whoever makes it anew with each report of the machine keeps what is open in it, since its
 * component stays the same.
 */
export const createFormWidget = (
  component: Component,
  description: WidgetDescription,
  children?: readonly VNode[],
): VNode =>
  h(
    component,
    description,
    children && {
      default: () =>
        children.map((child, key) => [
          cloneVNode(child, { key }),
          !!description.showDivider && key < children.length - 1 && h(Divider),
        ]),
    },
  )

/** One maker for each widget: a description becomes a node. */
export const FormWidgetBuilder = {
  ...mapValues(widgets, (component) => (description: WidgetDescription) => createFormWidget(component, description)),
  Group: (description: WidgetDescription, children: readonly VNode[] = []) =>
    createFormWidget(widgets.Group, description, children),
}
