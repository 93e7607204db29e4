import { onMounted, onUnmounted, watch } from 'vue'
import { useRoute } from 'vue-router'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

const SAVE_EVERY = 55_000
/** A project that takes longer to be saved waits for its time. */
const QUICK = 500

const text = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined)

/** Opens what the address names, unless a project is open already, and saves it again and again. */
export function useOpenProject(): void {
  const { query } = useRoute()
  const { projectStore, canvasStore, modal } = services
  let timer: ReturnType<typeof setInterval> | undefined

  let duration = 0
  let hasFailed = false
  let hasChanged = false
  async function save(): Promise<void> {
    const started = performance.now()
    try {
      if (await projectStore.saveCurrentTempLmrIfEnable()) hasChanged = false
      hasFailed = false
    } catch (error) {
      appLogger.warn('automatic save', error)
      // Told once: who goes on working must know that it is not kept.
      if (!hasFailed) modal.showToast({ icon: 'error', msg: 'mobile.common.save_fail' })
      hasFailed = true
    }
    duration = performance.now() - started
  }

  async function open(): Promise<void> {
    const { tempLmrFileId, fileId, filePath, fileName, source, isOpenFromCloud } = query
    if (isOpenFromCloud === 'true') modal.showToast({ icon: 'info', msg: 'cloud.open_file_in_cloud', duration: 3000 })
    projectStore.openSource = text(source)
    if (text(tempLmrFileId)) await projectStore.switchTempLmr(text(tempLmrFileId)!)
    else if (text(fileId)) await projectStore.openTempLmr(text(fileId)!)
    else await projectStore.createNewTempLmr(text(filePath), text(fileName))
  }

  onMounted(async () => {
    if (!projectStore.haveOpenProject()) {
      const loading = modal.showToast({
        icon: 'loading',
        msg: 'mobile.common.loading',
        layout: 'vertical',
        duration: 0,
      })
      try {
        await open()
      } catch (error) {
        appLogger.error('the project was not opened', error)
        modal.showToast({ icon: 'error', msg: 'mobile.projects.open_lmr_file_error', duration: 3000 })
        await projectStore.createNewTempLmr()
      } finally {
        loading.close()
      }
      projectStore.flags.haveOpenProject = true
    }
    timer = setInterval(save, SAVE_EVERY)
  })
  // The picture of the page is taken anew a moment after each change.
  watch(
    () => canvasStore.cnvIdentities,
    () => {
      if (!timer) return
      hasChanged = true
      if (duration < QUICK) void save()
    },
  )
  /** A tab is closed with one key: the browser asks when the last changes are not kept yet. */
  function onClosing(event: Event): void {
    if (hasChanged || canvasStore.isCoverPending) event.preventDefault()
  }
  addEventListener('beforeunload', onClosing)
  onUnmounted(() => {
    clearInterval(timer)
    timer = undefined
    removeEventListener('beforeunload', onClosing)
  })
}
