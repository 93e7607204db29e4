import { onMounted, onUnmounted, watch } from 'vue'
import { useRoute, type LocationQuery } from 'vue-router'
import { appLogger } from '@/app/log/app-logger'
import { showOpenError } from '@/app/out-open/open-error'
import { services } from '@/app/services'
import { isWebGLSupported } from '@/canvas/renderer'
import { useClosingQuestion, type ToastHandle } from '@/kit'
import { AutomaticSave } from './automatic-save'

const textOf = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined)

/** Opens the project that the editor's address names, or a new one. */
async function openNamed(query: LocationQuery): Promise<void> {
  const { projectStore, modal } = services
  const { tempLmrFileId, fileId, filePath, fileName, source, isOpenFromCloud } = query
  if (isOpenFromCloud === 'true') modal.showToast({ icon: 'info', msg: 'cloud.open_file_in_cloud', duration: 3000 })
  projectStore.openSource = textOf(source)
  if (textOf(tempLmrFileId)) await projectStore.switchTo(textOf(tempLmrFileId)!)
  else if (textOf(fileId)) await projectStore.openFile(textOf(fileId)!)
  else await projectStore.create(textOf(filePath), textOf(fileName))
}

async function openOrCreate(query: LocationQuery): Promise<void> {
  const { modal, projectStore } = services
  const loading = modal.showToast({ icon: 'loading', msg: 'mobile.common.loading', layout: 'vertical', duration: 0 })
  try {
    await openNamed(query)
  } catch (error) {
    appLogger.error('the project was not opened', error)
    showOpenError()
    await projectStore.create()
  } finally {
    loading.close()
  }
}

/** Opens what the address names, unless a project is open already, and saves it for as long as the editor is there. */
export function useOpenProject(): void {
  const { query } = useRoute()
  const { projectStore, canvasStore, modal } = services
  const saving = new AutomaticSave()
  let notice: ToastHandle | undefined
  let isLeft = false

  onMounted(async () => {
    if (!isWebGLSupported()) {
      notice = modal.showToast({ icon: 'error', msg: 'app_v2_2_1.no_webgl', duration: 0 })
      return
    }
    if (!projectStore.flags.haveOpenProject) {
      await openOrCreate(query)
      // Who has gone back meanwhile may choose another project.
      if (isLeft) return
      projectStore.flags.haveOpenProject = true
    }
    saving.start()
  })
  // The picture of the page is taken anew a moment after each change, unless a tool is at work.
  watch([() => canvasStore.pages.shown, canvasStore.covers.changesInTool], () => saving.noteChange())
  // A tab is closed with one key, before the last changes are kept.
  useClosingQuestion(() => saving.isPending)
  onUnmounted(() => {
    isLeft = true
    notice?.close()
    void saving.finish()
  })
}
