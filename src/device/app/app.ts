import type { Router } from 'vue-router'
import { raceWithTimeout } from '@/common/timing'
import { gtmDeviceException } from '@/app/analytics/identities'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getSupportMail } from '@/app/cloud/config'
import { getDomain } from '@/app/cloud/domains'
import { photoStorage } from '@/app/cloud/photo-storage'
import { cloudRequest, userHeaders } from '@/app/cloud/requests'
import { request } from '@/app/http/api-request'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { instanceIdOf, type App, type Machine } from '@/extension-framework'
import { createEditor } from './editor'
import { createFormContext } from './form-context'
import { askUser, measureByHand, showMessage, signIn } from './messages'
import { readPage } from './read-page'

/** Limit for reading a page (ms). */
const PAGE_LIMIT = 120_000

/** The application as all machines see it. */
export function createMachineApp(version: string, router: Router): App {
  const showToast: App['showToast'] = (key, type) => void showMessage(router, { key, type })
  return {
    version,
    router,
    get language() {
      return services.localization.local
    },
    text: services.localization.t,
    showToast,
    show: (message) => showMessage(router, message),
    ask: askUser,
    track: (name, data) => sensorsTrack(name, data as Record<string, unknown>),
    log: appLogger,

    storage: localStorage,
    files: DeApi.fileHelper,
    kit: DeApi.wasmKit,
    native: DeApi.openNative,
    request: (options) => request({ baseURL: getDomain()?.domain.commonApi, ...options }),
    requestAsUser: (options) =>
      cloudRequest({ baseURL: getDomain()?.domain.commonApi, headers: userHeaders(), ...options }),
    photos: photoStorage,
    get support() {
      const address = getSupportMail()
      return address ? { address, write: () => DeApi.app.openBrowser(`mailto:${address}`) } : undefined
    },
    site(path) {
      const address = getDomain()?.domain.url
      return address && address + path
    },
    get userId() {
      return services.userCenterManager.userInfo.value?.uid
    },
    signIn,

    page: (purpose, ids) => raceWithTimeout(readPage(purpose, ids), PAGE_LIMIT),
    project() {
      const { projectStore: project } = services
      const id = project.currentFileId
      return { id, name: project.currentName, path: `${project.currentId}_${id}` }
    },
    editor: createEditor(router),
    form: createFormContext(router),
    tasks: TASKS,

    remember: (machine, fields) => services.deviceManager.remember(machine, fields),
    reportAlarm: ({ info }, alarm) => gtmDeviceException({ ...alarm, snCode: info.snCode }, info),
    closeConnection: (machine) => services.deviceManager.closeConnect(instanceIdOf(machine)),
    reconnect,
    refresh: (machine) => services.deviceManager.refresh(machine),
    packages: PACKAGES,

    measureByHand,
    showTools: (list) => void services.modal.showImageTipModal?.({ list }),
    openConnectDialog: () => services.modal.showConnectDeviceModal?.(),
    explainPreview: () => services.modal.showPreviewPathDialog(),
    updateApplication: () => updateApplication(showToast),
  }
}

const TASKS: App['tasks'] = {
  find: (id) => services.taskListManager.getTaskById(id),
  running: (snCode) => services.taskListManager.getRunning(snCode),
  last: (snCode) => services.taskListManager.getLast(snCode),
  leaveLast: (snCode) => void services.taskListManager.leaveLast(snCode),
  report: (record) => void services.taskListManager.updateProcessInfo(record),
}

const PACKAGES: App['packages'] = {
  get updateThemselves() {
    return services.settingManager.autoUpdateDeviceExt.value
  },
  hasUpdate: (machine, platform) => services.extUpdates.checkShouldUpdate(machine, platform),
  update: (machine) => services.deviceManager.updatePackage(machine, 'MANUAL'),
}

function reconnect(machine: Machine): boolean {
  const { deviceManager } = services
  if (machine !== deviceManager.machine || machine.info.shouldTryConnect === false) return false
  deviceManager.reconnectAgain(machine, 'firmware').catch((error) => appLogger.warn('not connected', error))
  return true
}

async function updateApplication(showToast: App['showToast']): Promise<void> {
  const { settingManager } = services
  const address = () => settingManager.lastCheckUpdateResult.value?.downloadUrl?.[0]
  if (!address()) await settingManager.checkSoftUpdate()
  if (address()) await DeApi.updateAppVersion(address()!)
  else showToast('setting.check_update_fail', 'error')
}
