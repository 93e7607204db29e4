import { onBeforeUnmount, reactive } from 'vue'
import { PROCESSING_MODE } from '@/common/enums'
import { takeBedPicture, type Machine } from '@/extension-framework'
import { flatForm } from '@/processing/custom-material/test-job'

/** What the machine's camera sees of its bed, for as long as the component is there. */
export function useBedPicture(machine: () => Machine) {
  const state = reactive({ address: '', isBusy: false })
  let isGone = false

  function show(picture?: Blob) {
    URL.revokeObjectURL(state.address)
    state.address = picture ? URL.createObjectURL(picture) : ''
  }

  async function take(): Promise<void> {
    if (state.isBusy) return
    state.isBusy = true
    const page = { mode: PROCESSING_MODE.LASER_PLANE, form: flatForm(machine()) }
    const picture = await takeBedPicture(machine(), page, 'custom-material')
    state.isBusy = false
    if (picture && !isGone) show(picture)
  }

  onBeforeUnmount(() => {
    isGone = true
    show()
  })
  return Object.assign(state, { take })
}
