import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { ProjectSource } from '@/common/analytics-names'
import { saveFailure } from '@/common/host-failures'
import { projectFiles, type ProjectFileInfo } from '@/app/files/project-files'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { translateMarkup } from '@/kit'

const LONGEST_NAME = 50

/** The project files on this device, the newest first; one list for every page that shows it. */
const projects = shallowRef<ProjectFileInfo[]>()
const hasFailed = ref(false)

/** A list that can't be read leaves the one before. */
export async function refreshLocalProjects(): Promise<void> {
  try {
    projects.value = await projectFiles.list()
    hasFailed.value = false
  } catch (error) {
    appLogger.error('the list of projects', error)
    hasFailed.value = true
  }
}

/** The projects on this device, and what can be done with them. */
export function useLocalProjects() {
  const router = useRouter()
  const { modal, cloudTransfers } = services
  const showToast = (msg: string, icon = 'success') => modal.showToast({ msg, icon })

  /** Tells how it went; the list is read again in any case. */
  async function change(run: () => Promise<unknown>, done: string, failed?: string): Promise<void> {
    try {
      await run()
      if (done) showToast(done)
    } catch (error) {
      appLogger.error('a project was not changed', error)
      showToast(failed ?? saveFailure(error), 'error')
    }
    await refreshLocalProjects()
  }

  const open = ({ fileId }: ProjectFileInfo) => {
    if (cloudTransfers.isUploading(fileId)) return showToast('ipad.cloud_file.upload_this', 'info')
    return router.push({ path: '/editor', query: { fileId, source: ProjectSource.myProject } })
  }

  const upload = ({ fileId, fileSize = 0 }: ProjectFileInfo) => cloudTransfers.uploadProject(fileId, fileSize)

  const copy = ({ fileId }: ProjectFileInfo) => change(() => projectFiles.copy(fileId), 'mobile.projects.copy_success')

  const share = ({ fileId }: ProjectFileInfo) => change(() => projectFiles.share(fileId), '', 'app_v2_2.sending_failed')

  const rename = ({ fileId, name }: ProjectFileInfo) =>
    modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name,
      confirmTxt: 'common.msg.ok',
      maxLength: LONGEST_NAME,
      onConfirm: (text) => void change(() => projectFiles.rename(fileId, text), ''),
    })

  const remove = ({ fileId, name }: ProjectFileInfo) =>
    modal.showTipModal({
      title: 'mobile.projects.dialog_delete_title',
      content: translateMarkup('mobile.projects.dialog_delete_msg', { name }),
      cancelTxt: 'common.msg.cancel',
      confirmTxt: 'mobile.projects.dialog_delete_project',
      onConfirm: () =>
        void change(
          () => projectFiles.remove(fileId),
          'mobile.projects.delete_success',
          'mobile.projects.project_delete_failed',
        ),
    })

  return { projects, hasFailed, open, upload, copy, share, rename, remove }
}
