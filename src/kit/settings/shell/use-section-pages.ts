import { ref } from 'vue'
import { isDialogDisplayed, useSystemBack } from '../../base'
import { SettingSection } from './sections'

/** Section of a machine's settings that is open as a page of its own. Going back closes it first, then the machine. */
export function useSectionPages<Id extends string>(leave: () => unknown, storedAs?: string) {
  const stored = storedAs ? localStorage.getItem(storedAs) : null
  const section = ref(stored === SettingSection.BASE ? undefined : (stored as Id | null) || undefined)

  function open(id?: Id) {
    section.value = id as typeof section.value
    if (storedAs) localStorage.setItem(storedAs, id ?? SettingSection.BASE)
  }

  function back() {
    if (section.value) open()
    else leave()
  }
  useSystemBack(() => {
    if (!isDialogDisplayed()) back()
    return true
  })

  return { section, open, back }
}
