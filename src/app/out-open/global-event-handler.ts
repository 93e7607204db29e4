import type { Router } from 'vue-router'
import { ProjectSource } from '@/common/analytics-names'
import { sleep } from '@/common/timing'
import type { ToastHandle } from '@/kit'
import { appManager } from '../app-manager'
import { services } from '../services'
import { DeApi } from '../services/de-api'
import { OPEN_TOAST_ID, showOpenError } from './open-error'

const PAGE_CHANGE_TIME = 500
const LONGEST_NAME = 50

/** Pages on which the machine or the user is busy with something that a new file would destroy. */
const CLOSED_PAGES = [
  '/process',
  '/modifyHotspotPwd',
  '/configWifiByHotspot',
  '/connect-device',
  '/laser-calibration',
  '/secondary-calibration',
  '/set-password',
  '/device-setting',
  '/new-device',
  '/custom-material',
  '/upgrade',
]

/** Decides whether something from outside may be opened now, asks what must be asked, and leads to the editor. */
export class GlobalEventHandler {
  private toast: ToastHandle | undefined
  private isAskingToSave = false
  /** The project that waits for the answer whether to save the open one. */
  private lastOpenLmrFilePath = ''

  constructor(private readonly router: Router) {}

  /** Tells whether the file may be opened now; if not, the user knows why. With a machine it is opened `again`. */
  outOpenFileStart(extension: string, again: () => void): boolean {
    const { projectStore, canvasStore, deviceManager, taskListManager, modal } = services
    if (projectStore.flags.isLoading) return false
    if (!deviceManager.machine && extension !== 'lmr') {
      modal.showSelectDeviceDialog?.(again)
      return false
    }
    const isWrongPlace =
      CLOSED_PAGES.includes(this.router.currentRoute.value.path) ||
      canvasStore.coveringTool ||
      projectStore.flags.isAskingToLeave ||
      this.isAskingToSave
    const isMachineBusy =
      deviceManager.isFraming || !!deviceManager.machine?.info.hasFrameTip || taskListManager.flags.isMinimized
    if (isWrongPlace || isMachineBusy) {
      const msg = isWrongPlace ? 'mobile.projects.not_support_open_file' : 'mobile.projects.processing_open_file_error'
      modal.showToast({ icon: 'warning', msg })
      return false
    }
    this.outOpenFileEnd()
    this.toast = modal.showToast({
      msg: 'mobile.common.loading',
      icon: 'loading',
      duration: 0,
      uniqueId: OPEN_TOAST_ID,
      layout: 'vertical',
    })
    return true
  }

  async outOpenFileSuccess(path: string, extension: string): Promise<void> {
    this.showProcessingPanel(false)
    services.cloudTransfers.cancelOpening()
    const page = this.router.currentRoute.value.name
    if (page !== 'editor' && page !== 'more-material') {
      await this.router.push({ path: '/editor', query: { filePath: path, source: ProjectSource.externalImport } })
      return
    }
    if (page === 'more-material') this.router.back()
    try {
      if (extension === 'lmr') await this.replaceProject(path)
      else await this.openInEditor(path)
    } catch (error) {
      showOpenError()
      throw error
    }
  }

  outOpenFileEnd(): void {
    this.toast?.close()
    this.toast = undefined
  }

  async outOpenData(data: { type?: string; payload?: any }): Promise<void> {
    if (data.type !== 'webCommandSelectMaterial') return
    this.showProcessingPanel(true)
    const page = this.router.currentRoute.value.name
    if (page === 'more-material') this.router.back()
    else if (page !== 'editor') await this.router.push('/editor')
    if (page !== 'editor') await sleep(PAGE_CHANGE_TIME)
    await services.materialStore.webCommandSelectMaterial(data)
  }

  private async replaceProject(path: string): Promise<void> {
    const copy = await DeApi.fileHelper.copyFileToTemporaryPath(path)
    const isAsking = !!this.lastOpenLmrFilePath
    this.lastOpenLmrFilePath = copy
    if (isAsking) return
    this.isAskingToSave = true
    try {
      if (await this.mayReplaceProject()) await this.openInstead(this.lastOpenLmrFilePath)
    } finally {
      this.lastOpenLmrFilePath = ''
      this.isAskingToSave = false
    }
  }

  /** Asks whether to save the open project first, and does it. */
  private async mayReplaceProject(): Promise<boolean> {
    const { projectStore } = services
    const answer = await this.askWhetherToSave()
    if (answer !== 'check') return answer === 'cancel'
    if (projectStore.isNew) {
      const name = await this.askForName()
      if (!name) return false
      await projectStore.renameCurrent(name)
    }
    await projectStore.writeFileAndLeave()
    return true
  }

  /** The open project was saved and closed, or is to be forgotten. */
  private async openInstead(path: string): Promise<void> {
    const { projectStore } = services
    projectStore.openSource = ProjectSource.externalImport
    try {
      await projectStore.create(path, undefined, { discardsOpen: true })
    } catch (error) {
      // What is drawn from now on needs a project to be saved in.
      if (!projectStore.current) await projectStore.create()
      throw error
    }
  }

  private async openInEditor(path: string): Promise<void> {
    services.projectStore.openSource = ProjectSource.externalImport
    await services.projectStore.create(path)
  }

  private askWhetherToSave() {
    // The loading toast would lie over the question.
    this.outOpenFileEnd()
    return new Promise<'check' | 'cancel' | 'close'>((resolve) => {
      services.modal.showTipModal({
        content: 'mobile.common.save_notice_title',
        confirmTxt: 'mobile.common.save',
        cancelTxt: 'mobile.projects.abandon_cache',
        hasClose: true,
        popZIndex: 4000,
        onConfirm: () => resolve('check'),
        onCancel: () => resolve('cancel'),
        onClose: () => resolve('close'),
      })
    })
  }

  private askForName() {
    return new Promise<string>((resolve) => {
      services.modal.showRenameModal({
        title: 'mobile.projects.dialog_rename_project',
        confirmTxt: 'mobile.common.save',
        maxLength: LONGEST_NAME,
        name: services.projectStore.current?.name,
        onConfirm: resolve,
        onCancel: () => resolve(''),
      })
    })
  }

  private showProcessingPanel(isShown: boolean): void {
    appManager.isShowProcessingPanel.value = isShown
    appManager.isShowFramingPane.value = false
  }
}
