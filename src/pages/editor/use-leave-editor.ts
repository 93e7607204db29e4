import { watch } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'
import { saveFailure } from '@/common/host-failures'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { runSystemBack } from '@/kit'

const LONGEST_NAME = 50
const SAVE_TOAST = 'project_save_toast'

/** The only way out of the editor: it asks what shall become of the project. */
export function useLeaveEditor() {
  const router = useRouter()
  const { modal, projectStore, canvasStore, taskListManager } = services
  let isAsking = false
  let question: ReturnType<typeof modal.showTipModal> | undefined

  function end(): void {
    isAsking = false
    projectStore.flags.isAskingToLeave = false
  }

  async function leave(): Promise<void> {
    try {
      await projectStore.leave()
      projectStore.flags.haveOpenProject = false
      canvasStore.backgrounds.clear()
      router.back()
    } finally {
      end()
    }
  }

  /** Saves the project and leaves. If it cannot be saved, the user stays. */
  async function saveAndLeave(newName?: string): Promise<void> {
    const toast = (icon: string, msg: string, duration?: number) =>
      modal.showToast({ uniqueId: SAVE_TOAST, icon, msg, duration })
    toast('loading', 'mobile.common.saving', 0)
    try {
      if (newName) await projectStore.renameCurrent(newName)
      await projectStore.writeFile()
      toast('success', 'mobile.common.save_success')
    } catch (error) {
      appLogger.error('the project was not saved', error)
      toast('error', saveFailure(error))
      return end()
    }
    await leave()
  }

  function nameAndSave(): void {
    modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name: projectStore.currentName,
      confirmTxt: 'mobile.common.save',
      maxLength: LONGEST_NAME,
      onConfirm: (name) => void saveAndLeave(name),
      onCancel: end,
    })
  }

  function askToLeave(): void {
    if (isAsking) return
    isAsking = true
    projectStore.flags.isAskingToLeave = true
    question = modal.showTipModal({
      content: 'mobile.common.save_notice_title',
      confirmTxt: 'mobile.common.save',
      cancelTxt: 'mobile.projects.abandon_cache',
      hasCancel: true,
      hasClose: true,
      onConfirm: () => {
        if (projectStore.isNew) {
          nameAndSave()
        } else {
          void saveAndLeave()
        }
      },
      onCancel: () => void leave(),
      onClose: end,
    })
  }

  // A job that has ended shows itself, and the question waits for the way back.
  watch(
    () => taskListManager.flags.triggerAutoJump,
    (isJumping) => isJumping && question?.exposed?.handleClose(),
  )

  // Browsers let the second of two quick steps back through, whatever the page says. What is open closes first; then the
  // question comes.
  onBeforeRouteLeave(({ path }) => {
    if (!projectStore.flags.haveOpenProject || !path.startsWith('/main')) return true
    runSystemBack()
    return false
  })

  return { askToLeave }
}
