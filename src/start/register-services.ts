import { LocalizationManager } from '@/l10n/localization-manager'
import { isPad, showToast, translate } from '@/kit'
import { UserCenterManager } from '@/app/account/user-center-manager'
import { fileHelper } from '@/app/files/file-helper'
import { Storage } from '@/app/files/storage'
import { hasService, registerService, services } from '@/app/services'
import { DE } from '@/app/services/de'
import { DeApi } from '@/app/services/de-api'
import { SettingManager } from '@/app/settings/setting-manager'
import { AppHotFixManager } from '@/app/updates/app-hot-fix-manager'

/** Where each manager comes from and what it is given. */
export function registerServices(): void {
  registerService(
    'localization',
    () =>
      new LocalizationManager({
        dataRoot: () => DeApi.appDataPath,
        exists: fileHelper.exists,
        writeData: (path, text) => fileHelper.writeData(path, text),
        updateLanguageType: DeApi.openNative.updateLanguageType,
      }),
  )
  registerService(
    'settingManager',
    () =>
      new SettingManager({
        storage: Storage(),
        localization: services.localization,
        host: {
          version: DeApi.version,
          getAppVersion: DeApi.getAppVersion,
          appContentId: DeApi.appContentId,
          openBrowser: DeApi.app.openBrowser,
        },
        showNewSoftDialog: () => hasService('modal') && services.modal.showNewSoftDialog(),
        setVectorFill: () => undefined,
      }),
  )
  registerService(
    'userCenterManager',
    () =>
      new UserCenterManager({
        getAppVersion: DeApi.getAppVersion,
        isPhone: () => !isPad(),
        notify: (key) => void showToast(translate(key)),
        getSerialNumber: () =>
          hasService('deviceManager') ? services.deviceManager.currentData?.info?.snCode : undefined,
        cancelCloudTransfers: () => undefined,
        clearCustomMaterials: () => undefined,
      }),
  )
  registerService(
    'appHotFixManager',
    () =>
      new AppHotFixManager({
        hasConsent: () => Storage().get('PRIVACY_NEW_KEY') === true,
        getExtensionFolder: () => `${DeApi.appDataPath}/exts`,
      }),
  )
  // Extensions take the application's instances from here.
  for (const name of ['localization', 'settingManager', 'userCenterManager', 'appHotFixManager'] as const)
    Object.defineProperty(DE, name, { get: () => services[name], enumerable: true })
}
