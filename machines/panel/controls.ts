interface Button {
  label: string
  press(): void
  /** Whether the button can be pressed; without it, always. */
  isEnabled?(): boolean
}

/** A switch, a number or a choice, by what its value is. */
export interface Setting<Value extends boolean | number | string = any> {
  label: string
  get(): Value
  set(value: Value): void
  /** Choices, with their names. */
  options?: Record<string, string>
  unit?: string
}

/** Controls of a thing, by the names that requests give. */
export type Controls = Record<string, Button | Setting>

/** The body of a request: a button needs its name only, a switch also "on", all others a value. */
export interface Action {
  action: string
  on?: boolean
  value?: number | string
}

export const describeControls = (controls: Controls) =>
  Object.entries(controls).map(([id, control]) => {
    if ('press' in control) return { id, label: control.label, isEnabled: control.isEnabled?.() ?? true }
    const { label, options, unit } = control
    return { id, label, value: control.get(), options, unit }
  })

export function useControl(controls: Controls, request: Action) {
  const { action } = request
  const value = request.value ?? request.on
  const control = Object.hasOwn(controls, action) ? controls[action] : undefined
  if (!control) throw new Error(`There is no ${action} here`)
  if ('press' in control) return control.press()
  const isKnown = !control.options || Object.hasOwn(control.options, String(value))
  if (typeof value !== typeof control.get() || !isKnown) throw new Error(`${control.label} does not take ${value}`)
  control.set(value)
}
