import { watch } from 'vue'
import type { Router } from 'vue-router'
import { projectFiles } from '@/app/files/project-files'
import { services } from '@/app/services'
import { translate } from '@/kit'

type Answer = 'continue' | 'discard' | 'later'

/**
 * Projects that were open when the application ended: the user goes on with them, or gives them up. Asked once; "later"
 * tells that a job came in between, and that the next visit of the home page asks again. To continue opens the editor,
 * which waits for the machine.
 */
export async function offerToReopen(router: Router, machine: Promise<unknown>): Promise<Answer | undefined> {
  const { projectStore } = services
  const { flags } = projectStore
  if (!flags.isFirstLoad) return undefined
  flags.isFirstLoad = false
  const open = await projectStore.readAll().catch((error) => {
    // The projects are still to be asked about: the end of another one would be theirs too.
    flags.isFirstLoad = true
    throw error
  })
  if (!open.length) return undefined
  flags.isAskingToReopen = true
  const answer = await ask(router, open.length).finally(() => {
    flags.isAskingToReopen = false
  })
  if (answer === 'later') flags.isFirstLoad = true
  if (answer === 'discard') {
    await projectFiles.removeAllOpen()
    await projectStore.readAll()
  }
  if (answer === 'continue') {
    const last = localStorage.getItem('last_open_tempLmr_fileId')
    const { tempFileId } = open.find((record) => record.tempFileId === last) ?? open[0]
    await machine
    await router.push({ path: '/editor', query: { tempLmrFileId: tempFileId } })
  }
  return answer
}

/** A job that has ended shows itself, and the question gives way. */
async function ask(router: Router, count: number): Promise<Answer> {
  const isJobShown = () => router.currentRoute.value.path === '/process'
  if (isJobShown()) return 'later'
  return new Promise((resolve) => {
    const isOne = count === 1
    const question = services.modal.showTipModal({
      title: isOne ? 'mobile.projects.unsave_project' : translate('mobile.projects.unsave_projects', { count }),
      content: 'mobile.projects.cache_notice',
      confirmTxt: 'mobile.projects.continue_cache',
      cancelTxt: isOne ? 'mobile.projects.abandon_cache' : 'mobile.projects.abandon_all',
      escapeMeans: 'nothing',
      onConfirm: () => resolve('continue'),
      onCancel: () => resolve('discard'),
      onClose: () => resolve('later'),
    })
    watch(isJobShown, () => question.exposed?.handleClose(), { once: true })
  })
}
