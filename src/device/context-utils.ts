import { DialogName } from '@/common/analytics-names'
import { getStoredUnit, getUnitConfig } from '@/common/units'
import { gtmDeviceException } from '@/app/analytics/identities'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getApiBaseUrl, getDomain } from '@/app/cloud/domains'
import { getStoredUToken } from '@/app/cloud/token'
import { Storage } from '@/app/files/storage'
import { request } from '@/app/http/api-request'
import { findService, services } from '@/app/services'
import { ResourceUpdater } from '@/app/updates/resource-updater'
import type { AppContext, DialogOptions } from '@/extension-framework'

/** Functions and services that extensions take from the application. */
export const contextUtils: AppContext['utils'] = {
  getDomain,
  getLMRStorage: getApiBaseUrl,
  getLocalUToken: getStoredUToken,
  request,
  gtmDeviceException,
  getCacheUnit: getStoredUnit,
  getUnitData: getUnitConfig,
  /** Of a page's elements. */
  getImportLayerCount: (displays: { layerTag?: string }[] = []) =>
    new Set(displays.map(({ layerTag }) => layerTag)).size,
  storage: Storage,
  updater: ResourceUpdater,
  get taskManager() {
    return findService('taskManager')
  },
  get taskListManager() {
    return findService('taskListManager')
  },
  get processParamUtil() {
    return findService('projectDataStore')
  },
}

/** Extensions name the parts of a dialog in their own way. */
export function tipModalDialog(options: DialogOptions) {
  if (options.name === DialogName.fireWarning) sensorsTrack('dialogShow', { name: options.name })
  const { haveIcon, iconName, title, content, hasSupply, supplyTxt, onSupply, onClose, negativeText } = options
  return services.modal.showTipModal({
    ...{ haveIcon, iconName, title, content, hasSupply, supplyTxt, onSupply, onClose },
    hasCancel: options.hasCancel ?? !!negativeText,
    hasClose: options.closable,
    confirmTxt: options.positiveText,
    cancelTxt: negativeText,
    supplyClass: options.supplyClass as string | undefined,
    onConfirm: options.onPositiveClick,
    onCancel: options.onNegativeClick,
    popZIndex: options.zIndex,
  })
}

export const extensionDialogs: AppContext['dialog'] = {
  error: tipModalDialog,
  info: tipModalDialog,
  success: tipModalDialog,
  warning: tipModalDialog,
}
