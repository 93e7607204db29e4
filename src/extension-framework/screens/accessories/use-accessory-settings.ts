import { computed, nextTick, ref } from 'vue'
import type { Machine } from '../../machine/machine'
import { accessorySettings } from './settings'

/** The rows of a machine's accessories; nothing for machines that take none. */
export function useAccessorySettings(machine: () => Machine) {
  const isOpen = ref(false)
  async function toggle() {
    isOpen.value = !isOpen.value
    await nextTick()
    document.querySelector('.accessory-filter:last-child')?.scrollIntoView({ block: 'nearest' })
  }
  return computed(() =>
    machine().driver?.accessories ? accessorySettings(machine(), { isOpen: isOpen.value, toggle }) : undefined,
  )
}
