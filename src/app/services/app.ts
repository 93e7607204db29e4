import { DFService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

/** The application as the phone's system sees it. */
export class AppService extends DFService {
  constructor() {
    super('qapp')
  }

  appContentId = () => this.request<string>('appContentId', [], HOST_LIMIT_MS)
  getOsPlatform = () => this.request<string>('getOsPlatform', [], HOST_LIMIT_MS)
  getOsVersion = () => this.request<number>('getOsVersion', [], HOST_LIMIT_MS)
  exit = () => this.request('exit', [], HOST_LIMIT_MS)
  getFetchFileHost = () => this.request<string>('getFetchFileHost', [], HOST_LIMIT_MS)
  reloadData = () => this.request('reloadData', [], HOST_LIMIT_MS)
  getAppFilePath = () => this.request<string>('getAppFilePath', [], HOST_LIMIT_MS)
  startLocalService = () => this.request('startLocalService', [], HOST_LIMIT_MS)
  /** Takes the address of the new version. */
  updateAppVersion = (version: string) => this.request('updateAppVersion', [version], HOST_LIMIT_MS)
  pagePathChange = (path: string) => this.request('pagePathChange', [path], HOST_LIMIT_MS)
  /** The address from which the page can import a module that lies in the data folder. */
  url2InterceptorUrl = (url: string) => this.request<string>('url2InterceptorUrl', [url], HOST_LIMIT_MS)
  setStatusBar = (colour: string, flag?: boolean) => this.request('setStatusBar', [colour, flag], HOST_LIMIT_MS)
  getAppVersion = () => this.request<string>('getAppVersion', [], 2000)
  getAppBuildVersion = () => this.request<string>('getAppBuildVersion', [], 2000)
  /** Whether this host lets developers in at all. */
  hasDeveloperCode = () => this.request<boolean>('hasDeveloperCode', [], 2000)
  isDeveloperCode = (code: string) => this.request<boolean>('isDeveloperCode', [code], 2000)
  openDebugPage = () => this.request('openDebugPage', [], 2000)
  /** The system's browser. */
  openBrowser = (url: string) => this.request('openBrowser', [url], 1000)
}
