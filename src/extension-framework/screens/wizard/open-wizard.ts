import type { Component } from 'vue'
import { isPad, mountDialog } from '@/kit'
import type { Machine } from '../../machine/machine'

const open = new Set<Component>()

/** Opens a wizard: on pads as a dialog, which it learns by `isDialog`, on phones as a page. */
export function openWizard(machine: Machine, wizard: Component, page: string): unknown {
  if (!isPad()) return machine.app.router.push(page)
  if (open.has(wizard)) return undefined
  open.add(wizard)
  return mountDialog(wizard, { machine, isDialog: true, onClose: () => open.delete(wizard) })
}
