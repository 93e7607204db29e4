import type { InjectionKey } from 'vue'

export type Theme = 'light' | 'dark'

export const THEME_PROVIDER: InjectionKey<{ readonly iconPrefix?: string }> = Symbol('theme-provider')

/** { buttonHeight: '40px' } gives { '--vrk-button-height': '40px' }. */
export const toStyleVariables = (vars: Record<string, string | number | undefined>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(vars)
      .filter(([, value]) => value != null)
      .map(([key, value]) => [`--vrk-${key.replace(/[A-Z]|\d+/g, (part) => '-' + part.toLowerCase())}`, `${value}`]),
  )
