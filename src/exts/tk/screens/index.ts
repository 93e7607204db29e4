import { framingForm, framingPower, framingSpeed, LOCATE_MODE, type Screens } from '@lathmere/framework'
import { defineAsyncComponent, h, type Component, type FunctionalComponent } from 'vue'
import type { Tk } from '../info'

/** The same button in front of different actions. */
const gateButton: Component = defineAsyncComponent(() => import('./GateButton.vue'))
const button = (purpose: string): FunctionalComponent => {
  const view: FunctionalComponent = (_props, { attrs, slots }) => h(gateButton, { ...attrs, purpose }, slots)
  view.inheritAttrs = false
  return view
}

const jogPanel = defineAsyncComponent(() => import('./JogPanel.vue'))
/** Settings of a frame. Where the cross shows it, it needs no power. */
const framingSettings = framingForm<Tk>((machine) => [
  framingSpeed(machine),
  ...(machine.info.gMode === LOCATE_MODE.LOW_LIGHT ? [framingPower(machine)] : []),
])

/** The machines' own parts of the job and device pages, by the names under which the pages ask for them. */
export const TK_SCREENS: Screens = {
  StartButton: button('start'),
  WalkBorderButton: button('framing'),
  PreviewLeftSider: jogPanel,
  PreviewSettingPop: jogPanel,
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  PhoneWalkBorderSettingBottomBtns: defineAsyncComponent(() => import('./FramingButtons.vue')),
}

export const NEWER_SCREENS: Screens = {
  ...TK_SCREENS,
  BackOrigin: defineAsyncComponent(() => import('./BackOrigin.vue')),
}
