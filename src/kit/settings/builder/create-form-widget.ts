import { mapValues } from 'es-toolkit'
import { defineComponent, h, unref, type Component } from 'vue'
import { Divider } from '../../components'
import type { WidgetDescription } from './description'
import { widgets } from './widgets'

/** A component that shows one widget as its description said when it was made; a changed description makes a new one. */
export function createFormWidget(
  component: Component,
  description: WidgetDescription,
  children?: readonly Component[],
): Component {
  return defineComponent({
    name: 'FormWidget',
    inheritAttrs: false,
    setup() {
      const { hidden, showDivider, nested, isChildrenFill: _fill, ...properties } = mapValues(description, unref)
      const line = () => showDivider && h(Divider)
      const drawChildren = () =>
        children?.map((child, index) => [h(child, { key: index }), index < children.length - 1 && line()])
      return () =>
        hidden
          ? null
          : h('div', { class: 'q-form-container' }, [
              h(component, properties, children ? { default: drawChildren } : undefined),
              !nested && line(),
            ])
    },
  })
}

type Build = (description: WidgetDescription) => Component
const build =
  (name: keyof typeof widgets): Build =>
  (description) =>
    createFormWidget(widgets[name], description)

/** One factory for each widget: a description becomes a component. */
export const FormWidgetBuilder = {
  Label: build('Label'),
  Text: build('Text'),
  Switch: build('Switch'),
  Button: build('Button'),
  ButtonGroup: build('ButtonGroup'),
  CheckboxGroup: build('CheckboxGroup'),
  InputNumber: build('InputNumber'),
  Input: build('Input'),
  Picker: build('Picker'),
  RadioGroup: build('RadioGroup'),
  Slider: build('Slider'),
  SelectPad: build('SelectPad'),
  InputNumberPad: build('InputNumberPad'),
  CascaderPad: build('CascaderPad'),
  Group: (description: WidgetDescription, children: readonly Component[] = []): Component =>
    createFormWidget(widgets.Group, { ...description, nested: true }, children),
}
