import type { App, Component } from 'vue'

export type Modifiers = string | false | null | undefined | Record<string, unknown> | Modifiers[]

/** Builds "vrk-cell vrk-cell--large" from a block, an optional element and the modifiers that are on. */
export type ClassBuilder = (element?: string | Modifiers[] | Record<string, unknown>, modifiers?: Modifiers) => string

function modifierClasses(base: string, modifiers: Modifiers): string {
  if (!modifiers) return ''
  if (typeof modifiers === 'string') return ` ${base}--${modifiers}`
  if (Array.isArray(modifiers)) return modifiers.map((modifier) => modifierClasses(base, modifier)).join('')
  return Object.keys(modifiers)
    .filter((key) => modifiers[key])
    .map((key) => ` ${base}--${key}`)
    .join('')
}

/** Builds the class names of one block: `bem()` is its own, `bem('title')` that of a part of it. */
export function classBuilder(block: string): ClassBuilder {
  return (element, modifiers) => {
    if (element && typeof element !== 'string') return block + modifierClasses(block, element)
    const base = element ? `${block}__${element}` : block
    return base + modifierClasses(base, modifiers)
  }
}

/** Lets `app.use(component)` register the component under its own name. */
export function makeInstallable<T extends Component>(component: T): T & { install(app: App): void } {
  return Object.assign(component, {
    install(app: App) {
      if (!component.name) throw new Error('A component needs a name to be registered')
      app.component(component.name, component)
    },
  })
}
