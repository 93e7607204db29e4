import { onMounted, onUnmounted, watch } from 'vue'
import { useRoute } from 'vue-router'
import { saveFailure } from '@/common/host-failures'
import { appLogger } from '@/app/log/app-logger'
import { showOpenError } from '@/app/out-open/open-error'
import { services } from '@/app/services'
import { useClosingQuestion } from '@/kit'
import { RELEASE_DELAY } from '@/project/canvas-manager/pages'

const SAVE_EVERY = 55_000
/** Time after which saving is tried again when it has failed (ms): the host may have been started anew. */
const RETRY_AFTER = 5000
/** Largest share of the time that saving may take. A change is saved at once, but photos make projects large. */
const LONGEST_SHARE = 0.1

const textOf = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined)

/** Opens what the address names, unless a project is open already, and saves it again and again. */
export function useOpenProject(): void {
  const { query } = useRoute()
  const { projectStore, canvasStore, modal } = services
  let timer: ReturnType<typeof setInterval> | undefined
  let soon: ReturnType<typeof setTimeout> | undefined

  let nextAt = 0
  let hasFailed = false
  let hasChanged = false
  let savesUnderWay = 0
  async function save(): Promise<void> {
    clearTimeout(soon)
    soon = canvasStore.pages.isHeld ? setTimeout(save, RELEASE_DELAY) : undefined
    if (soon) return
    const started = performance.now()
    const hadChanged = hasChanged
    let isSaved = false
    hasChanged = false
    savesUnderWay++
    try {
      isSaved = await projectStore.saveCurrent()
      hasFailed = false
    } catch (error) {
      appLogger.warn('automatic save', error)
      // One message will do: who goes on working must know that it is not kept.
      if (!hasFailed) modal.showToast({ icon: 'error', msg: saveFailure(error) })
      hasFailed = true
      if (timer) soon ??= setTimeout(save, RETRY_AFTER)
    }
    savesUnderWay--
    hasChanged ||= hadChanged && !isSaved
    nextAt = started + (performance.now() - started) / LONGEST_SHARE
  }

  async function open(): Promise<void> {
    const { tempLmrFileId, fileId, filePath, fileName, source, isOpenFromCloud } = query
    if (isOpenFromCloud === 'true') modal.showToast({ icon: 'info', msg: 'cloud.open_file_in_cloud', duration: 3000 })
    projectStore.openSource = textOf(source)
    if (textOf(tempLmrFileId)) await projectStore.switchTo(textOf(tempLmrFileId)!)
    else if (textOf(fileId)) await projectStore.openFile(textOf(fileId)!)
    else await projectStore.create(textOf(filePath), textOf(fileName))
  }

  onMounted(async () => {
    if (!projectStore.flags.haveOpenProject) {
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
        showOpenError()
        await projectStore.create()
      } finally {
        loading.close()
      }
      projectStore.flags.haveOpenProject = true
    }
    timer = setInterval(save, SAVE_EVERY)
  })
  // The picture of the page is taken anew a moment after each change, unless a tool is at work.
  watch([() => canvasStore.pages.shown, canvasStore.covers.changesInTool], () => {
    if (!timer) return
    hasChanged = true
    soon ??= setTimeout(save, nextAt - performance.now())
  })
  // A tab is closed with one key, before the last changes are kept.
  useClosingQuestion(() => hasChanged || savesUnderWay > 0 || canvasStore.covers.isPending)
  onUnmounted(() => {
    clearInterval(timer)
    clearTimeout(soon)
    timer = undefined
  })
}
