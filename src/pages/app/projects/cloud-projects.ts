import { reactive, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { deleteCloudFile, fetchCloudFileInfo, renameCloudFile, type CloudFile } from '@/app/cloud/endpoints'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { whileLoading } from '@/app/while-loading'
import { translateMarkup } from '@/kit'
import { DEFAULT_LIMIT, tellSpaceIsFull } from '@/project/files/cloud-transfers'
import { IMPORT_KIND, importFile } from '../shared/import-file'
import { refreshLocalProjects } from '../shared/local-projects'

const PAGE_SIZE = 10
const LONGEST_NAME = 50

/** The user's projects in the cloud, the newest first; nothing until they have been read. */
const files = shallowRef<CloudFile[]>()
const space = reactive({ used: 0, limit: DEFAULT_LIMIT, hasFailed: false })
/** The token of the user whose projects they are. */
let owner = ''

/** A list that can't be read leaves the one before. */
export async function refreshCloudProjects(): Promise<void> {
  const token = services.userCenterManager.uToken.value
  if (token !== owner) files.value = undefined
  owner = token
  space.hasFailed = false
  if (!token) return
  try {
    const found: CloudFile[] = []
    let total = 1
    for (let page = 1; found.length < total; page++) {
      const { code, data } = await fetchCloudFileInfo(page, PAGE_SIZE)
      if (code !== 0) throw new Error(`the cloud answered ${code}`)
      if (!data?.list?.length) break
      found.push(...data.list)
      total = data.pagination?.total ?? found.length
      space.limit = data.limit ?? DEFAULT_LIMIT
    }
    if (token !== owner) return
    files.value = found
    space.used = found.length
  } catch (error) {
    appLogger.error('the list of cloud projects', String(error))
    if (token === owner) space.hasFailed = true
  }
}

/** The projects in the cloud, and what can be done with them. */
export function useCloudProjects() {
  const router = useRouter()
  const { modal, cloudTransfers } = services

  async function change(name: string, run: () => Promise<unknown>): Promise<void> {
    try {
      await whileLoading('device.status.loading', run)
      sensorsTrack(name, { result: 'success' })
    } catch (error) {
      sensorsTrack(name, { result: 'fail', type: String(error) })
      modal.showToast({ msg: 'ipad.home.user.no_network', icon: 'error' })
    }
    await refreshCloudProjects()
  }

  async function open(file: CloudFile): Promise<void> {
    const filePath = await cloudTransfers.open(file)
    const fileName = file.name || 'Untitled'
    if (filePath) await router.push({ path: '/editor', query: { filePath, fileName, isOpenFromCloud: 'true' } })
  }

  async function download(file: CloudFile): Promise<void> {
    if (await cloudTransfers.download(file)) await refreshLocalProjects()
  }

  const rename = ({ id, name }: CloudFile) =>
    modal.showRenameModal({
      title: 'mobile.projects.dialog_rename_project',
      name,
      confirmTxt: 'common.msg.ok',
      maxLength: LONGEST_NAME,
      onConfirm: (text) => void change('renameCloud', () => renameCloudFile(id, text)),
    })

  const remove = ({ id, name }: CloudFile) =>
    modal.showTipModal({
      title: 'mobile.projects.dialog_delete_title',
      content: translateMarkup('mobile.projects.dialog_delete_msg', { name }),
      hasClose: false,
      cancelTxt: 'common.msg.cancel',
      confirmTxt: 'mobile.projects.dialog_delete_project',
      onConfirm: () => void change('deleteCloud', () => deleteCloudFile(id)),
    })

  async function upload(): Promise<void> {
    if (space.used >= space.limit) return tellSpaceIsFull()
    const path = await importFile(IMPORT_KIND.project)
    if (path) await cloudTransfers.uploadFile(path)
  }

  return { files, space, open, download, rename, remove, upload }
}
