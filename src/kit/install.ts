import type { App, Component } from 'vue'
import './base/theme.css'
import { makeInstallable, provideKitServices, setKitContext, type KitServices } from './base'
import { addIconSprite } from './base/sprite'
import { holdBackStrayPresses } from './base/stray-presses'
import * as base from './base'
import * as components from './components'
import { PreviewLegend } from './modal'
import { QForm } from './panel'
import { vLazy } from './components/image/lazy'
import { vTooltip } from './components/tooltip/directive'
import { vQTooltip } from './components/tooltip/q-tooltip'

/**
 * Registers every component that carries a tag name, and hands the kit what it needs of the application. Templates learn
 * the types of those components from `registered.ts`.
 */
export function installKit(app: App, services: Partial<KitServices> = {}): void {
  provideKitServices(services)
  setKitContext(app._context)
  addIconSprite()
  holdBackStrayPresses()
  for (const item of [...Object.values(base), ...Object.values(components), PreviewLegend, QForm]) {
    if (isComponent(item)) app.use(makeInstallable(item))
  }
  // A menu with groups is the same menu.
  app.component('vrk-cascader', components.Select)
  app.directive('tooltip', vTooltip)
  app.directive('q-tooltip', vQTooltip)
  app.directive('q-lazy', vLazy)
}

const isComponent = (item: unknown): item is Component =>
  typeof item === 'object' && item !== null && ('setup' in item || 'render' in item) && 'name' in item
