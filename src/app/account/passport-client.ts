import { appLogger } from '@/app/log/app-logger'
import type { CloudArea } from '@/common/cloud-config'
import { ApiTableClient } from '../http/api-table-client'
import { sharedCookieSettings } from './cookies'
import { closeLoginModal, openLoginModal } from './login-modal'
import { isCrossSite, PassportSettings } from './passport-settings'
import {
  DOMAIN_SPACE,
  MESSAGE_ORIGIN_NAME,
  MESSAGE_TYPE,
  POST_MESSAGE_SOURCE,
  type DomainSpace,
  type PageMode,
  type SignInResult,
  type SystemType,
  type UserInfo,
} from './passport-types'
import { replacePathParams } from './path-params'

interface PassportOptions {
  domainSpace?: DomainSpace
  platform?: string
  system?: SystemType
  mode?: PageMode
  appVersion?: string
  area?: CloudArea
  origin?: string
  customImage?: string
  redirect?: string
  lang?: string
  advertisement?: HTMLElement
  advertisementPosition?: string
  height?: number
  loading?: boolean
  preFetch?: boolean
  adaptWindow?: boolean
}

interface ProfileCheck {
  ut: string
  userInfo: Record<string, unknown>
  msg?: string
}

/** Time in which a page around this one has to say that it runs the sign-in itself (ms). */
const PARENT_ANSWER_TIME = 50
const PROFILE_CHECK_TIME = 60_000
const PREFETCH_FRAME = 'passport-prefetch-iframe'
const PROFILE_CHECK = 'check-auth-by-profile'
const SIGN_IN_TYPES: string[] = [MESSAGE_TYPE.LOGIN, MESSAGE_TYPE.REGISTER, MESSAGE_TYPE.FINDPWD]

/** Client of the account service, whose own pages do the sign-in. */
export class PassportClient {
  readonly settings = new PassportSettings()
  /** Hears that the user chose another server on the account page. */
  switchHost?: (data: unknown) => void
  private close?: (result: SignInResult) => void
  private readonly table = new ApiTableClient()
  private readonly apis = this.table.apis({
    logout: '/user/logout POST',
    userInfo: '/user/basic',
    resources: '/preload/resources',
  })
  private stopListening = () => {}

  constructor(options: PassportOptions = {}) {
    const { settings } = this
    this.table.http.interceptors.request.use(replacePathParams)
    const query = new URLSearchParams(location.search || location.hash.replace(/^[^?]*\?/, ''))
    if (!query.has('uls')) settings.storage.useCookies(sharedCookieSettings())
    if (query.get('rl') === '1') settings.token = ''

    const { domainSpace, platform, mode, height, redirect } = options
    settings.domainSpace = domainSpace
    settings.platform = platform
    settings.mode = mode
    if (typeof height === 'number') settings.height = height
    if (redirect !== undefined) settings.redirect = redirect
    for (const name of ['adaptWindow', 'loading', 'preFetch'] as const)
      if (typeof options[name] === 'boolean') settings[name] = options[name]
    const { system, appVersion, area, origin, customImage, lang, advertisement, advertisementPosition } = options
    const others = { system, appVersion, area, origin, customImage, lang, advertisement, advertisementPosition }
    Object.assign(settings, Object.fromEntries(Object.entries(others).filter(([, value]) => value)))

    if (domainSpace === DOMAIN_SPACE.QUORVEL && settings.preFetch) setTimeout(() => this.warmUp())
  }

  get isInIframe(): boolean {
    return window.top !== window
  }

  getMessageClientState() {
    const { domainSpace, platform, system, token, lang, area, env } = this.settings
    return { domainSpace, platform, system, token, lang, area, env }
  }

  onStateListener(listener: (change: { type: 'token' | 'lang'; value: string }) => void): void {
    this.settings.on('tokenChange', (value) => listener({ type: 'token', value }))
    this.settings.on('langChange', (value) => listener({ type: 'lang', value }))
  }

  openLoginModal(callback?: (result: SignInResult) => void): void {
    this.close = (result) => {
      closeLoginModal()
      callback?.(result)
    }
    this.stopListening()
    this.stopListening = this.listenMessage()
    openLoginModal(this.settings.url, this.settings.mode, this.settings)
  }

  /** Signs in; a page around this one may take that over. */
  openModal(callback?: (result: SignInResult) => void): void {
    if (!this.isInIframe) return this.openLoginModal(callback)
    const key = Date.now()
    const action = `${this.settings.domainSpace}-login`
    const finish = (isTakenOver: boolean) => {
      clearTimeout(timer)
      window.removeEventListener('message', onAnswer)
      if (!isTakenOver) this.openLoginModal(callback)
    }
    const onAnswer = ({ data }: MessageEvent) => {
      if (data?.action === `${action}-${key}`) finish(data.notOpenModal === true)
    }
    const timer = setTimeout(() => finish(false), PARENT_ANSWER_TIME)
    window.addEventListener('message', onAnswer)
    this.tellParent({ action, key })
  }

  /** Takes messages of the account pages until a sign-in result has come; the answer stops listening. */
  listenMessage(): () => void {
    const stop = () => window.removeEventListener('message', onMessage)
    const onMessage = ({ origin, data }: MessageEvent) => {
      if (data?.source !== POST_MESSAGE_SOURCE || !this.isAccountOrigin(origin)) return
      const result = data.payload as SignInResult | undefined
      if (result?.type === MESSAGE_TYPE.SWITCH_HOST) this.switchHost?.(result.data)
      if (!result || !SIGN_IN_TYPES.includes(result.type)) return
      if (result.token) this.settings.token = result.token
      if (!this.close) return
      const { close } = this
      this.close = undefined
      stop()
      close(result)
    }
    window.addEventListener('message', onMessage)
    return stop
  }

  async logout(): Promise<unknown> {
    if (this.isInIframe) this.tellParent({ action: `${this.settings.domainSpace}-logout` })
    const utoken = this.requireToken()
    this.settings.token = ''
    return this.apis.logout({}, { baseURL: this.settings.domain.api, headers: { utoken } })
  }

  async userInfo(): Promise<UserInfo> {
    const utoken = this.requireToken()
    return this.apis.userInfo({ baseURL: this.settings.domain.api, headers: { utoken } })
  }

  /** Asks the account pages, in a hidden frame, whether the user is signed in there. */
  checkAuthByProfile(): Promise<ProfileCheck> {
    const { settings } = this
    const key = settings.token || String(Date.now())
    document.getElementById(PROFILE_CHECK)?.remove()
    const frame = document.createElement('iframe')
    frame.id = 'checkAuthByProfile-iframe'
    frame.src = `${settings.baseUrl}/profile/settings?ut=${encodeURIComponent(key)}&${settings.queryString()}`
    const holder = hiddenHolder(PROFILE_CHECK, frame)

    return new Promise((resolve) => {
      const finish = (check: ProfileCheck) => {
        clearTimeout(timer)
        window.removeEventListener('message', onMessage)
        holder.remove()
        resolve(check)
      }
      const onMessage = ({ origin, data }: MessageEvent) => {
        if (data?.action !== `profile-settings-ut-cb-${key}` || !this.isAccountOrigin(origin)) return
        finish({ ut: data.ut ?? '', userInfo: data.userInfo ?? {}, msg: data.msg })
      }
      const timer = setTimeout(
        () => finish({ ut: '', userInfo: {}, msg: 'Receive messages timeout' }),
        PROFILE_CHECK_TIME,
      )
      window.addEventListener('message', onMessage)
    })
  }

  /** Lets the browser fetch ahead what the account pages will need. */
  async preFetchSource(): Promise<void> {
    try {
      const resources = await this.apis.resources({ baseURL: this.settings.domain.api })
      for (const rel of ['dns-prefetch', 'preconnect', 'prefetch'] as const) {
        for (const href of resources?.[rel] ?? []) {
          const link = Object.assign(document.createElement('link'), { rel, href })
          if (rel === 'preconnect') link.crossOrigin = 'anonymous'
          document.body.append(link)
        }
      }
    } catch (error) {
      appLogger.warn('=> prefetch of the account pages failed', error)
    }
  }

  private warmUp() {
    const { baseUrl, domain } = this.settings
    if (!baseUrl) return
    if (!isCrossSite(baseUrl, location.href)) return void this.preFetchSource()
    if (!domain.prefetch) return
    const frame = document.createElement('iframe')
    frame.src = domain.prefetch
    hiddenHolder(PREFETCH_FRAME, frame)
  }

  private requireToken() {
    const { token } = this.settings
    if (!token) throw new Error('utoken is empty.')
    return token
  }

  private isAccountOrigin(origin: string) {
    const { baseUrl } = this.settings
    return !!baseUrl && origin === new URL(baseUrl, location.href).origin
  }

  /** Carries no token, so any page around this one may read it. */
  private tellParent(message: { action: string; key?: number }) {
    window.parent.postMessage({ ...message, from: MESSAGE_ORIGIN_NAME, platform: this.settings.platform }, '*')
  }
}

function hiddenHolder(id: string, frame: HTMLIFrameElement) {
  const holder = document.createElement('div')
  holder.id = id
  holder.style.cssText = 'position: fixed; width: 0; height: 0; overflow: hidden; visibility: hidden'
  holder.append(frame)
  document.body.append(holder)
  return holder
}
