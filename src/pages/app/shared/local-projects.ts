import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { ProjectSource } from '@/common/analytics-names'
import { fileHelper } from '@/app/files/file-helper'
import type { ProjectFileInfo } from '@/app/files/project-files'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

const MEGABYTE = 1024 * 1024
const LONGEST_NAME = 50

/** With one decimal at most. */
export function formatFileSize(bytes = 0): string {
  const [size, unit] = bytes > MEGABYTE ? [bytes / MEGABYTE, 'M'] : [bytes / 1024, 'KB']
  return `${Number(size.toFixed(1))}${unit}`
}

export const formatFileTime = (time = 0): string =>
  new Date(time).toLocaleString(services.localization.local, { dateStyle: 'medium', timeStyle: 'short' })

/** The project files on this device, the newest first, and what can be done with them. */
export function useLocalProjects() {
  const router = useRouter()
  const { modal } = services
  const projects = shallowRef<ProjectFileInfo[]>([])
  const isLoaded = ref(false)
  const tell = (msg: string, icon = 'success') => modal.showToast({ msg, icon })

  async function refresh(): Promise<void> {
    try {
      projects.value = await fileHelper.getAllLmrFile()
    } catch (error) {
      appLogger.error('the list of projects', error)
    } finally {
      isLoaded.value = true
    }
  }

  /** Failures are told; the list is read again in any case. */
  async function change(run: () => Promise<unknown>, done: string, failed: string): Promise<void> {
    try {
      await run()
      if (done) tell(done)
    } catch (error) {
      appLogger.error('a project was not changed', error)
      tell(failed, 'error')
    }
    await refresh()
  }

  const open = ({ fileId }: ProjectFileInfo) =>
    router.push({ path: '/editor', query: { fileId, source: ProjectSource.myProject } })

  const copy = ({ fileId }: ProjectFileInfo) =>
    change(() => fileHelper.copyLMR(fileId), 'mobile.projects.copy_success', 'mobile.common.save_fail')

  const share = ({ fileId }: ProjectFileInfo) =>
    change(() => fileHelper.shareLMR(fileId), '', 'mobile.common.save_fail')

  const rename = ({ fileId, name }: ProjectFileInfo) =>
    modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name,
      confirmTxt: 'common.msg.ok',
      maxLength: LONGEST_NAME,
      onConfirm: (text) => void change(() => fileHelper.renameLMR(fileId, text), '', 'mobile.common.save_fail'),
    })

  const remove = ({ fileId }: ProjectFileInfo) =>
    modal.showTipModal({
      title: 'mobile.projects.dialog_delete_title',
      content: 'mobile.projects.dialog_delete_msg',
      hasCancel: true,
      cancelTxt: 'common.msg.cancel',
      confirmTxt: 'common.msg.ok',
      onConfirm: () =>
        void change(
          () => fileHelper.deleteLMR(fileId),
          'mobile.projects.delete_success',
          'mobile.projects.project_delete_failed',
        ),
    })

  return { projects, isLoaded, refresh, open, copy, share, rename, remove }
}
