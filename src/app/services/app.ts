import { DFService } from '../bridge/service'
import { SHORT } from './time-limits'

/** The application as the phone's system sees it. */
export class AppService extends DFService {
  constructor() {
    super('qapp')
  }

  appContentId = () => this.request<string>('appContentId', [], SHORT)
  getOsPlatform = () => this.request<string>('getOsPlatform', [], SHORT)
  getOsVersion = () => this.request<number>('getOsVersion', [], SHORT)
  exit = () => this.request('exit', [], SHORT)
  getFetchFileHost = () => this.request<string>('getFetchFileHost', [], SHORT)
  reloadData = () => this.request('reloadData', [], SHORT)
  getAppFilePath = () => this.request<string>('getAppFilePath', [], SHORT)
  startLocalService = () => this.request('startLocalService', [], SHORT)
  /** Takes the address of the new version. */
  updateAppVersion = (version: string) => this.request('updateAppVersion', [version], SHORT)
  pagePathChange = (path: string) => this.request('pagePathChange', [path], SHORT)
  /** The address from which the page can import a module that lies in the data folder. */
  url2InterceptorUrl = (url: string) => this.request<string>('url2InterceptorUrl', [url], SHORT)
  setStatusBar = (colour: string, flag?: boolean) => this.request('setStatusBar', [colour, flag], SHORT)
  getAppVersion = () => this.request<string>('getAppVersion', [], 2000)
  getAppBuildVersion = () => this.request<string>('getAppBuildVersion', [], 2000)
  /** Whether this host lets developers in at all. */
  hasDeveloperCode = () => this.request<boolean>('hasDeveloperCode', [], 2000)
  isDeveloperCode = (code: string) => this.request<boolean>('isDeveloperCode', [code], 2000)
  openDebugPage = () => this.request('openDebugPage', [], 2000)
  /** The system's browser. */
  openBrowser = (url: string) => this.request('openBrowser', [url], 1000)
}
