import { gLinkGlobal, isBrowser } from '../bridge/platform'
import { isNativeEnvironment } from '../bridge/transport'
import { DeApi } from './de-api'

/** Questions about the phone that its two kinds answer differently. */
export class NativeApi {
  static async isIphone(): Promise<boolean> {
    return isNativeEnvironment && !isBrowser() && !gLinkGlobal.gLinkIsAndroid
  }

  static async isAndroid(): Promise<boolean> {
    return gLinkGlobal.gLinkIsAndroid
  }

  static isWifiOpen = () => DeApi.wifi.isWifiOpen()
  static isWifiTurnOn = async () => (await this.isIphone()) || DeApi.wifi.isWifiTurnOn()
  static checkInternetConnectReachable = async () =>
    !(await this.isIphone()) || DeApi.wifi.checkInternetConnectReachable()
  static openWifiPage = () => DeApi.wifi.openWifiPage()
  static requestNetPermission = async () => !(await this.isIphone()) || DeApi.permission.grantInternetPermission()
  static hastNetPermission = async () => !(await this.isIphone()) || DeApi.permission.isGrantedInternetPermission()

  static openBrowser(url: string): void {
    DeApi.app.openBrowser(url).catch(() => undefined)
  }
}
