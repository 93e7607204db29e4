import { mountDialog } from '@lathmere/kit'
import type { Component } from 'vue'
import type { Nl1 } from '../info'

let isOpen = false

/** Opens one wizard at a time: the machine can run one test only. */
export function openWizard(machine: Nl1, wizard: Component): void {
  if (isOpen) return
  isOpen = true
  mountDialog(wizard, {
    machine,
    onClose: () => {
      isOpen = false
    },
  })
}
