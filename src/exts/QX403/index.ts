import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Job, Machine, Program } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { vr3 } from '../vr3-series'
import { version } from './ext.json'
import { framingPath } from './framing-path'

const common = vr3({
  id: 'QX403',
  label: 'VR3',
  version,
  productID: 'QX402',
  extContentId: 'lmr-vr3-ext-2.0',
  firmwareContentId: 'lmr-vr3-firmware-2.0',
  testCard: { frame: 180, textSpeed: 150 },
})

/** Nothing turns within its enclosure. */
const OFFERED: readonly string[] = [MODE.LASER_PLANE, MODE.RELIEF_PROCESS]

async function frame({ app, info, model }: Machine, job: Job): Promise<Program> {
  const program: Program = { name: 'border.txt', elements: [] }
  const around = model.job.around({ ...job, purpose: 'frame' }, info)
  await app.files.write(job.folder + program.name, framingPath(job.box, job.area, around))
  return program
}

const nothing = { inheritAttrs: false, render: () => null }

export const model: typeof common = {
  ...common,
  name: 'VR3',
  info: { ...common.info, lidSensors: ['MCU', 'H3'] },
  modes: common.modes.filter(({ value }) => OFFERED.includes(value)),
  screens: {
    ...common.screens,
    PhoneModal: defineAsyncComponent(() => import('./GapModal.vue')),
    // The machine always frames in the same way.
    WalkBorderSettings: nothing,
    PhoneWalkBorderSettings: nothing,
  },
  job: { ...common.job, frame },
}
