/*
 * Tells the framework which components fill the places of its pages, how a job's page is divided
 * into steps, and which hints follow a finished run. The components are asynchronous, so their
 * code is loaded when they are first rendered.
 */
import type { JobScreenOptions, Run, Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import type { Nl3Info } from '../info'
import { headOf } from '../job/tasks'

/**
 * One wrapper serves three places below, which makes them the same component to Vue.
 */
const framingSettings = defineAsyncComponent(() => import('./FramingSettings.vue'))

export const SCREENS: Screens = {
  StartButton: defineAsyncComponent(() => import('./pre-job/StartButton.vue')),
  PreviewHeaderRightItem: defineAsyncComponent(() => import('./tasks/TaskButton.vue')),
  PreviewHeaderNotice: defineAsyncComponent(() => import('./tasks/TaskNotice.vue')),
  CheckPanel: defineAsyncComponent(() => import('./pre-job/CheckPanel.vue')),
  PhoneCalibrate: defineAsyncComponent(() => import('./calibration/Calibration.vue')),
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  ProcessingDataForm: defineAsyncComponent(() => import('./ProcessingDataForm.vue')),
  PhoneBrushManager: defineAsyncComponent(() => import('../pens/PenManager.vue')),
  InkPrintHeadTest: defineAsyncComponent(() => import('./PrintHeadTest.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  PreviewSettingPop: framingSettings,
}

/**
 * Created once here and not inside steps: a new wrapper on each call would be another component to
 * Vue, which would then mount it afresh.
 */
const ConfirmBar = defineAsyncComponent(() => import('./pre-job/ConfirmBar.vue'))
const ConfirmPanel = defineAsyncComponent(() => import('./pre-job/ConfirmPanel.vue'))

/** The steps of a job's page. On pads the check before a job stands beside its preview. */
export const steps: JobScreenOptions<Nl3Info>['steps'] = ({ machine }) => [
  {
    name: 'PREVIEW',
    placeholder: {
      header: { component: ConfirmBar, props: { machine } },
      rightSider: { component: ConfirmPanel, props: { machine } },
    },
  },
  { name: 'PROCESSING' },
]

/**
 * Several printing programs still give one hint. A printing run with another to follow gives both,
 * the printer's first; otherwise the list may be empty.
 */
export const finishedTips = ({ programs }: Run, hasNext: boolean): string[] => [
  ...(programs.some((program) => headOf(program) === 'PRINTER') ? ['device.nl2.check_printer_gap'] : []),
  ...(hasNext ? ['device.nl2.please_click_next'] : []),
]
