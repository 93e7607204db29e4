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

export interface PassportOptions {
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

export interface ProfileCheck {
  ut: string
  userInfo: Record<string, unknown>
  msg?: string
}

/** How long a page around this one may take to say that it runs the sign-in itself. */
const PARENT_ANSWER_TIME = 50
const PROFILE_CHECK_TIME = 60_000
const PREFETCH_FRAME = 'passport-prefetch-iframe'
const PROFILE_CHECK = 'check-auth-by-profile'
const SIGN_IN_TYPES: string[] = [MESSAGE_TYPE.LOGIN, MESSAGE_TYPE.REGISTER, MESSAGE_TYPE.FINDPWD]

/** Client of the account service, whose own pages do the sign-in. */
export class PassportClient extends PassportSettings {
  private readonly table = new ApiTableClient()
  private readonly apis = this.table.apis({
    logout: '/user/logout POST',
    userInfo: '/user/basic',
    resources: '/preload/resources',
  })
  private stopListening = () => {}

  constructor(options: PassportOptions = {}) {
    super()
    this.table.http.interceptors.request.use(replacePathParams)
    const query = new URLSearchParams(location.search || location.hash.replace(/^[^?]*\?/, ''))
    if (!query.has('uls')) this.storage.useCookies(sharedCookieSettings())
    if (query.get('rl') === '1') this.token = ''

    const { domainSpace, platform, mode, height, redirect } = options
    this.domainSpace = domainSpace
    this.platform = platform
    this.mode = mode
    if (typeof height === 'number') this.height = height
    if (redirect !== undefined) this.redirect = redirect
    for (const name of ['adaptWindow', 'loading', 'preFetch'] as const)
      if (typeof options[name] === 'boolean') this[name] = options[name]
    const { system, appVersion, area, origin, customImage, lang, advertisement, advertisementPosition } = options
    const others = { system, appVersion, area, origin, customImage, lang, advertisement, advertisementPosition }
    Object.assign(this, Object.fromEntries(Object.entries(others).filter(([, value]) => value)))

    if (domainSpace === DOMAIN_SPACE.QUORVEL && this.preFetch) setTimeout(() => this.warmUp())
  }

  get isInIframe(): boolean {
    return window.top !== window
  }

  getMessageClientState() {
    const { domainSpace, platform, system, token, lang, area, env } = this
    return { domainSpace, platform, system, token, lang, area, env }
  }

  onStateListener(listener: (change: { type: 'token' | 'lang'; value: string }) => void): void {
    this.on('tokenChange', (value) => listener({ type: 'token', value }))
    this.on('langChange', (value) => listener({ type: 'lang', value }))
  }

  openLoginModal(callback?: (result: SignInResult) => void): void {
    this.close = (result) => {
      closeLoginModal()
      callback?.(result)
    }
    this.stopListening()
    this.stopListening = this.listenMessage()
    openLoginModal(this.url, this.mode, this)
  }

  /** Signs in; a page around this one may take that over. */
  openModal(callback?: (result: SignInResult) => void): void {
    if (!this.isInIframe) return this.openLoginModal(callback)
    const key = Date.now()
    const action = `${this.domainSpace}-login`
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
      if (result.token) this.token = result.token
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
    if (this.isInIframe) this.tellParent({ action: `${this.domainSpace}-logout` })
    const utoken = this.requireToken()
    this.token = ''
    return this.apis.logout({}, { baseURL: this.domain.api, headers: { utoken } })
  }

  async userInfo(): Promise<UserInfo> {
    const utoken = this.requireToken()
    return this.apis.userInfo({ baseURL: this.domain.api, headers: { utoken } })
  }

  /** Asks the account pages, in a hidden frame, whether the user is signed in there. */
  checkAuthByProfile(): Promise<ProfileCheck> {
    const key = this.token || String(Date.now())
    document.getElementById(PROFILE_CHECK)?.remove()
    const frame = document.createElement('iframe')
    frame.id = 'checkAuthByProfile-iframe'
    frame.src = `${this.baseUrl}/profile/settings?ut=${encodeURIComponent(key)}&${this.queryString()}`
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
      const resources = await this.apis.resources({ baseURL: this.domain.api })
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
    const { baseUrl, domain } = this
    if (!baseUrl) return
    if (!isCrossSite(baseUrl, location.href)) return void this.preFetchSource()
    if (!domain.prefetch) return
    const frame = document.createElement('iframe')
    frame.src = domain.prefetch
    hiddenHolder(PREFETCH_FRAME, frame)
  }

  private requireToken() {
    if (!this.token) throw new Error('utoken is empty.')
    return this.token
  }

  private isAccountOrigin(origin: string) {
    return !!this.baseUrl && origin === new URL(this.baseUrl, location.href).origin
  }

  /** Carries no token, so any page around this one may read it. */
  private tellParent(message: { action: string; key?: number }) {
    window.parent.postMessage({ ...message, from: MESSAGE_ORIGIN_NAME, platform: this.platform }, '*')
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
