/*
 * Builds a form group with two buttons, one that starts measuring and one that opens the kept
 * surface. Whether there is a surface to preview is read when the group is built, so a later
 * change needs a new group.
 */
import type { FormItem } from '@/kit'
import { surfaceOf } from '../job/surfaces'
import type { Machine } from '../machine/machine'
import { measureSurface, previewSurface } from './surface-model'

/** Has the surface of the page measured, and shows the one that was. */
export const surfaceField = (machine: Machine): FormItem => ({
  name: 'surface',
  type: 'group',
  label: 'device.common.curve',
  childs: [
    {
      name: 'measureSurface',
      widget: 'button',
      label: 'v2_2.measure',
      handler: () => measureSurface(machine),
    },
    {
      name: 'previewSurface',
      widget: 'button',
      icon: 'eye',
      title: 'device.common.preview',
      disabled: !surfaceOf(machine.info, machine.app.editor.page),
      handler: () => previewSurface(machine),
    },
  ],
})
