import type { CreateService } from '../bridge/service'

export const createAppService: CreateService = ({ folders, log, pagePath, settings }) => ({
  name: 'qapp',
  methods: {
    appContentId: () => settings.get('appContentId', 'lathmere'),
    getOsPlatform: () => settings.get('osPlatform', 'Android'),
    getOsVersion: () => settings.get('osVersion', 34),
    getFetchFileHost: () => '',
    getAppFilePath: () => pagePath(folders.main),
    startLocalService: () => true,
    pagePathChange: (path: string) => log('debug', 'page:', path),
  },
})
