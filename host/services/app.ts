import { statSync } from 'node:fs'
import type { CreateService } from '../bridge/service'
import { openInBrowser } from '../net/open-browser'
import { moduleAddress } from '../server/module-route'
import { version } from '../version'

/** The application as its system sees it. Windows, colours and reloads are the page's own affair. */
export const createAppService: CreateService = ({ folders, log, pagePath, resolvePath, settings }) => {
  const developerCode = () => String(settings.get('developerCode', ''))
  return {
    name: 'qapp',
    methods: {
      appContentId: () => settings.get('appContentId', 'lathmere'),
      getOsPlatform: () => settings.get('osPlatform', 'Android'),
      getOsVersion: () => settings.get('osVersion', 34),
      getAppVersion: () => version,
      getAppBuildVersion: () => version,
      getFetchFileHost: () => '',
      getAppFilePath: () => pagePath(folders.main),
      startLocalService: () => true,
      openBrowser: openInBrowser,
      /** The code itself never reaches the page. */
      hasDeveloperCode: () => !!developerCode(),
      isDeveloperCode: (code: string) => !!developerCode() && code === developerCode(),
      pagePathChange: (path: string) => log('debug', 'page:', path),
      /** The address under which the page can import a module of the data folder; it changes with the file. */
      url2InterceptorUrl(path: string) {
        const file = resolvePath(path)
        return moduleAddress(pagePath(file), statSync(file).mtimeMs)
      },
    },
  }
}
