import { watch } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'
import { saveFailure } from '@/common/host-failures'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { endFraming } from '@/extension-framework'
import { runSystemBack, translate } from '@/kit'
import { LMR_DEFAULT_NAME } from '@/project/files/project-file'

const LONGEST_NAME = 50
const SAVE_TOAST = 'project_save_toast'

/** Saves the project, and shows how that went. Answers whether it is saved. */
async function saveProject(newName?: string): Promise<boolean> {
  const { modal, projectStore } = services
  const showToast = (icon: string, msg: string, duration?: number) =>
    modal.showToast({ uniqueId: SAVE_TOAST, icon, msg, duration })
  showToast('loading', 'mobile.common.saving', 0)
  try {
    if (newName) await projectStore.renameCurrent(newName)
    await projectStore.writeFile()
    showToast('success', 'mobile.common.save_success')
    return true
  } catch (error) {
    appLogger.error('the project was not saved', error)
    showToast('error', saveFailure(error))
    return false
  }
}

/** The question what shall become of the project, and what follows from the answer. */
class LeaveQuestion {
  private isOpen = false
  private dialog: ReturnType<typeof services.modal.showTipModal> | undefined

  constructor(private readonly goBack: () => void) {}

  ask(): void {
    if (this.isOpen) return
    this.isOpen = true
    // Where no project could be opened, there is nothing to ask about.
    if (!services.projectStore.current) return void this.leave()
    services.projectStore.flags.isAskingToLeave = true
    this.dialog = services.modal.showTipModal({
      content: 'mobile.common.save_notice_title',
      confirmTxt: 'mobile.common.save',
      cancelTxt: 'mobile.projects.abandon_cache',
      hasCancel: true,
      hasClose: true,
      onConfirm: () => {
        if (services.projectStore.isNew) this.askForName()
        else void this.saveAndLeave()
      },
      onCancel: () => void this.leave(),
      onClose: () => this.end(),
    })
  }

  closeDialog(): void {
    this.dialog?.exposed?.handleClose()
  }

  private askForName(): void {
    const { currentName } = services.projectStore
    services.modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name: currentName === LMR_DEFAULT_NAME ? translate('common.menu.file_untitled') : currentName,
      confirmTxt: 'mobile.common.save',
      maxLength: LONGEST_NAME,
      onConfirm: (name) => void this.saveAndLeave(name),
      onCancel: () => this.end(),
    })
  }

  /** If the project can't be saved, the user stays. */
  private async saveAndLeave(newName?: string): Promise<void> {
    if (await saveProject(newName)) await this.leave()
    else this.end()
  }

  private async leave(): Promise<void> {
    const { projectStore, canvasStore, deviceManager } = services
    try {
      if (deviceManager.machine) await endFraming(deviceManager.machine)
      await projectStore.leave()
      projectStore.flags.haveOpenProject = false
      canvasStore.backgrounds.clear()
      this.goBack()
    } finally {
      this.end()
    }
  }

  private end(): void {
    this.isOpen = false
    services.projectStore.flags.isAskingToLeave = false
  }
}

/** The only way out of the editor: it asks what shall become of the project. */
export function useLeaveEditor() {
  const router = useRouter()
  const { projectStore, taskListManager } = services
  const question = new LeaveQuestion(() => router.back())

  // A job that has ended shows itself, and the question waits for the way back.
  watch(
    () => taskListManager.flags.triggerAutoJump,
    (isJumping) => {
      if (isJumping) question.closeDialog()
    },
  )

  // Not every host offers a step back to the page before it is taken. What is open closes first; then the question comes.
  onBeforeRouteLeave(({ path }) => {
    if (!projectStore.flags.haveOpenProject || !path.startsWith('/main')) return true
    runSystemBack()
    return false
  })

  return { askToLeave: () => question.ask() }
}
