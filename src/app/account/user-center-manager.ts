import { pushSystemBack } from '@/kit/base/back-keys'
import { ref, shallowRef } from 'vue'
import { analyticsLogin, analyticsLogout } from '../analytics/identities'
import { sensorsTrack } from '../analytics/sensors-track'
import { getDomain } from '../cloud/domains'
import { saveUToken, TOKEN_EXPIRED, USER_INFO_KEY, getStoredUToken } from '../cloud/token'
import { ApiTableClient } from '../http/api-table-client'
import { appLogger } from '../log/app-logger'
import { openBrowser } from '../open-browser'
import { readCookie, writeCookie } from './cookies'
import { closeLoginModal } from './login-modal'
import type { PassportClient } from './passport-client'
import { LMR_PLATFORM, SYSTEM_TYPE, TOKEN_KEY, type UserInfo } from './passport-types'

const DAY_SECONDS = 24 * 60 * 60
const BACK_KEY_PRIORITY = 1000

interface UserCenterParts {
  getAppVersion(): Promise<string>
  isPhone(): boolean
  /** Tells the user something by its message key. */
  notify(messageKey: string): void
  /** Serial number of the machine in use. */
  getSerialNumber(): string | undefined
  cancelCloudTransfers(): void
  clearCustomMaterials(): void
}

/** Holds who is signed in, and does what a sign-in and a sign-out bring with them. */
export class UserCenterManager {
  readonly uToken = ref('')
  readonly userInfo = shallowRef<UserInfo>()
  private readonly names = new ApiTableClient()

  constructor(private readonly parts: UserCenterParts) {
    const { settings } = getDomain().client
    // An empty token would take the cookie with it, from which the user is known again.
    const token = getStoredUToken()
    if (token) settings.token = token
    if (this.getUToken().value) this.getUserInfo()
    settings.platform = LMR_PLATFORM
    settings.showSocialLogin = true
    parts
      .getAppVersion()
      .then((version) => {
        settings.appVersion = version
      })
      .catch((error) => appLogger.warn('no application version', error))
  }

  /** The account client, told how its pages should look now. */
  get mClient(): PassportClient {
    const { client } = getDomain()
    client.settings.system = this.parts.isPhone() ? SYSTEM_TYPE.MOBILE : SYSTEM_TYPE.PAD
    const lang = localStorage.getItem('LANG_KEY')
    if (lang) client.settings.lang = lang === 'zh-CN' ? 'zh' : 'en'
    return client
  }

  /** Asks the user to sign in; he may also leave it at that. */
  login(onSignedIn?: () => void, onDeclined?: () => void): void {
    if (!this.mClient.settings.baseUrl) {
      this.parts.notify('common.network_error_retry')
      onDeclined?.()
      return
    }
    const releaseBackKey = pushSystemBack(() => {
      this.closeLoginModal()
      return true
    }, BACK_KEY_PRIORITY)
    const onMessage = ({ source, data }: MessageEvent) => {
      if (source !== window || data?.action !== 'close-passport-modal') return
      window.removeEventListener('message', onMessage)
      releaseBackKey()
      if (!this.uToken.value) onDeclined?.()
    }
    window.addEventListener('message', onMessage)
    this.mClient.openModal(async ({ token = '' }) => {
      this.updateUToken(token)
      await this.requestUserInfo()
      onSignedIn?.()
    })
  }

  closeLoginModal(): void {
    closeLoginModal()
  }

  async requestUserInfo(): Promise<void> {
    if (!this.getUToken().value) return localStorage.setItem(USER_INFO_KEY, '')
    const { mClient } = this
    try {
      const userInfo = await mClient.userInfo()
      this.updateUserInfo(userInfo)
      appLogger.info('signed in', userInfo.uid)
      analyticsLogin(userInfo.uid, this.parts.getSerialNumber())
      sensorsTrack('loginResult', { result: 'success' })
    } catch (error) {
      const { code, message } = error as { code?: number; message?: string }
      appLogger.warn('no user record', code, message)
      if (code !== TOKEN_EXPIRED) return
      this.logout()
      mClient.settings.token = ''
    }
  }

  logout(): void {
    // Without a token there is nothing to tell the account service.
    this.mClient.logout().catch((error) => appLogger.info('sign-out', error?.message))
    this.userInfo.value = undefined
    this.uToken.value = ''
    writeCookie(TOKEN_KEY, '', DAY_SECONDS)
    saveUToken('')
    localStorage.setItem(USER_INFO_KEY, '')
    this.parts.cancelCloudTransfers()
    this.parts.clearCustomMaterials()
    this.clearCookie()
    analyticsLogout()
  }

  gotoPointsHistory() {
    const { projects } = getDomain().domain
    return openBrowser(projects && projects + '/rewards')
  }
  openSetting() {
    return openBrowser(this.mClient.settings.getUrl('profile/settings'))
  }
  openSafeRule() {
    return openBrowser(this.mClient.settings.getUrl('profile/training'))
  }

  updateUToken(token: string): void {
    this.uToken.value = token
    writeCookie(TOKEN_KEY, token, 7 * DAY_SECONDS)
  }
  getUToken() {
    this.uToken.value = readCookie(TOKEN_KEY)
    saveUToken(this.uToken.value)
    return this.uToken
  }

  updateUserInfo(userInfo: UserInfo): void {
    this.userInfo.value = userInfo
    localStorage.setItem(USER_INFO_KEY, JSON.stringify(userInfo))
  }
  getUserInfo() {
    const stored = localStorage.getItem(USER_INFO_KEY)
    if (!this.userInfo.value && stored) this.userInfo.value = JSON.parse(stored)
    return this.userInfo
  }

  /** Tells a phone's host to forget its copy of the token. */
  clearCookie(): void {
    const nothing = { token: '', url: '' }
    const { updateToken, webkit } = globalThis as any
    if (updateToken) updateToken.postMessage(JSON.stringify(nothing))
    else webkit?.messageHandlers?.updateToken?.postMessage(nothing)
  }

  async renameUserName(userName: string): Promise<void> {
    try {
      const url = getDomain().domain.passport + '/v1/user/name'
      await this.names.http.patch(url, { userName }, { headers: { utoken: this.uToken.value } })
      appLogger.info('user renamed')
      await this.requestUserInfo()
    } catch (error) {
      appLogger.error('user not renamed', error)
    }
  }
}
