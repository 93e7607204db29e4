import { ref } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

const LONGEST_NAME = 50
const SAVE_TOAST = 'project_save_toast'

/** The only way out of the editor: it asks what shall become of the project. */
export function useLeaveEditor() {
  const router = useRouter()
  const { modal, projectStore, canvasStore } = services
  const isAsking = ref(false)

  function end(): void {
    isAsking.value = false
    projectStore.flags.isShowPopToast = false
  }

  async function leave(): Promise<void> {
    await projectStore.deleteAllTempLmrFile()
    projectStore.flags.haveOpenProject = false
    canvasStore.clearProjectCanvasBgImageMap()
    router.back()
  }

  /** Whoever has not saved stays. */
  async function saveAndLeave(): Promise<void> {
    const toast = (icon: string, msg: string, duration?: number) =>
      modal.showToast({ uniqueId: SAVE_TOAST, icon, msg, duration })
    toast('loading', 'mobile.common.saving', 0)
    try {
      await projectStore.saveLmrToLocal()
      toast('success', 'mobile.common.save_success')
    } catch (error) {
      appLogger.error('the project was not saved', error)
      toast('error', 'mobile.common.save_fail')
      return
    }
    await leave()
  }

  function nameAndSave(): void {
    modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name: projectStore.getCurrentProjectFileName(),
      confirmTxt: 'common.msg.ok',
      maxLength: LONGEST_NAME,
      onConfirm: (name) => void projectStore.renameCurrentTempLmr(name).then(saveAndLeave),
    })
  }

  function askToLeave(): void {
    if (isAsking.value) return
    isAsking.value = true
    projectStore.flags.isShowPopToast = true
    modal.showTipModal({
      content: 'mobile.common.save_notice_title',
      confirmTxt: 'mobile.common.yes',
      cancelTxt: 'mobile.common.no',
      hasCancel: true,
      hasClose: true,
      onConfirm: () => void (projectStore.isNewProject() ? nameAndSave() : saveAndLeave()),
      onCancel: () => void leave(),
      onClose: end,
    })
  }

  // Browsers let the second of two quick steps back through, whatever the page says.
  onBeforeRouteLeave(({ path }) => {
    if (!projectStore.haveOpenProject() || !path.startsWith('/main')) return true
    askToLeave()
    return false
  })

  return { askToLeave, isAsking }
}
