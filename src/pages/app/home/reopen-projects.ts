import type { Router } from 'vue-router'
import { projectFiles } from '@/app/files/project-files'
import { services } from '@/app/services'
import { translate } from '@/kit'

/**
 * Projects that were open when the application ended: the user goes on with them, or gives them up. Asked once. Tells
 * whether the editor was opened, which waits for the machine.
 */
export async function offerToReopen(router: Router, machine: Promise<unknown>): Promise<boolean> {
  const { projectStore, modal } = services
  if (!projectStore.flags.isFirstLoad) return false
  projectStore.flags.isFirstLoad = false
  const open = await projectStore.getAllTempLmr().catch((error) => {
    // The projects are still to be asked about: the end of another one would be theirs too.
    projectStore.flags.isFirstLoad = true
    throw error
  })
  if (!open.length) return false
  projectStore.flags.isShowingReopenConfirm = true
  const isOne = open.length === 1
  const answer = await new Promise<boolean>((resolve) => {
    modal.showTipModal({
      title: isOne
        ? 'mobile.projects.unsave_project'
        : translate('mobile.projects.unsave_projects', { count: open.length }),
      content: 'mobile.projects.cache_notice',
      confirmTxt: 'mobile.projects.continue_cache',
      cancelTxt: isOne ? 'mobile.projects.abandon_cache' : 'mobile.projects.abandon_all',
      cancelOnEscape: false,
      onConfirm: () => resolve(true),
      onCancel: () => resolve(false),
    })
  }).finally(() => (projectStore.flags.isShowingReopenConfirm = false))
  if (!answer) {
    await projectFiles.removeAllOpen()
    await projectStore.getAllTempLmr()
    return false
  }
  const last = localStorage.getItem('last_open_tempLmr_fileId')
  const { tempFileId } = open.find((record) => record.tempFileId === last) ?? open[0]
  await machine
  await router.push({ path: '/editor', query: { tempLmrFileId: tempFileId } })
  return true
}
