import type { Traits } from '@/extension-framework'

export interface GuideStep {
  /** A class of the element to be pointed at. */
  target: string
  icon: string
  /** A message key. */
  text: string
  isBelow?: boolean
  /** Panel that is brought onto the screen for it. */
  panel?: 'design' | 'framing'
}

/** What a machine's next screen is called differs: some frame before they show the job, others after. */
export const guideSteps = (placing?: Traits['placing']): GuideStep[] => [
  { target: 'guide-editor-setting', icon: 'sliders', text: 'mobile.guide.set_process_attr' },
  { target: 'guide-editor-elements', icon: 'shapes', text: 'mobile.guide.add_canvas_elements' },
  { target: 'guide-editor-panel', icon: 'material', text: 'mobile.guide.set_elements_attr', panel: 'design' },
  placing === 'camera'
    ? { target: 'guide-editor-process', icon: 'play', text: 'mobile.guide.to_process_attr', isBelow: true }
    : {
        target: 'guide-editor-process',
        icon: 'framing',
        text: 'mobile.guide.set_framing_attr',
        isBelow: true,
        panel: 'framing',
      },
]

const KEY = 'new-guide-record'
const DONE = 'edit-guide-complete'

export const isGuideOpen = (): boolean => localStorage.getItem(KEY) !== DONE
export const endGuide = (): void => localStorage.setItem(KEY, DONE)
