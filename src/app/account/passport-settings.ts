import type { AccountAddresses, CloudArea, CloudEnvironment } from '@/common/cloud-config'
import EventEmitter from 'eventemitter3'
import { DEFAULT_AREA, getCloudHosts } from '../cloud/config'
import { ClientStore, type ClientStoreCookies } from './client-store'
import { getRootDomain } from './cookies'
import {
  CLIENT_ENV,
  LANG_KEY,
  PAGE_MODE,
  TOKEN_KEY,
  type ClientEnv,
  type DomainSpace,
  type PageMode,
  type SystemType,
} from './passport-types'

interface PassportEvents {
  tokenChange: [token: string]
  langChange: [lang: string]
  appVersionChange: [version: string]
}

/** Whether two addresses lie on different sites: their host names differ after the first label. */
export function isCrossSite(a: string, b: string): boolean {
  const site = (address: string) => new URL(address).hostname.split('.').slice(1).join('.')
  return site(a) !== site(b)
}

function systemLang(): string | undefined {
  const language = navigator.language || navigator.languages?.[0]
  console.log('=>language', language)
  return language
}

/** Description of this application for the account pages, and their addresses. */
export class PassportSettings extends EventEmitter<PassportEvents> {
  readonly storage = new ClientStore()

  area: CloudArea = DEFAULT_AREA
  env: ClientEnv = CLIENT_ENV.PROD
  domainSpace?: DomainSpace
  platform?: string
  mode?: PageMode
  system?: SystemType
  redirect = location.href
  customImage = ''
  logo = ''
  textLogo = ''
  subTextLogo = ''
  orgCode = ''
  footerText = ''

  showSwitchHost = true
  showSwitchLoginRegister = true
  showSocialLogin = true
  onlyPhoneLogin = false
  useLocalstorage = false
  useReLogin = false
  hideLogo = false

  /** An element shown beside the account page; "right" puts it after the page. */
  advertisement?: HTMLElement
  advertisementPosition?: string
  /** Height of the account page in pixels; 0 is the usual one. */
  height = 0
  loading = true
  preFetch = false
  adaptWindow = false

  private ownOrigin = ''
  private version = ''
  private lastToken = ''
  private lastLang = ''
  private cookies?: ClientStoreCookies

  get origin(): string | undefined {
    return this.ownOrigin || this.platform
  }
  set origin(origin: string | undefined) {
    this.ownOrigin = origin ?? ''
  }

  get appVersion(): string {
    return this.version
  }
  set appVersion(version: string) {
    const isNew = version !== this.version
    this.version = version
    if (isNew) this.emit('appVersionChange', version)
  }

  set cookieConfig(settings: ClientStoreCookies) {
    this.cookies = settings
    this.storage.useCookies(settings)
  }

  get lang(): string {
    return this.storage.get(LANG_KEY) || this.lastLang || systemLang() || 'en'
  }
  set lang(lang: string) {
    const isNew = this.storage.get(LANG_KEY) !== lang || this.lastLang !== lang
    this.storage.set(LANG_KEY, lang)
    this.lastLang = lang
    if (isNew) this.emit('langChange', lang)
  }

  get token(): string {
    return this.storage.get(TOKEN_KEY) || this.lastToken
  }
  set token(token: string) {
    const isNew = this.token !== token || this.lastToken !== token
    if (token) this.storage.set(TOKEN_KEY, token)
    else this.storage.remove(TOKEN_KEY)
    this.lastToken = token
    if (!isNew) return
    console.log('=> token change')
    this.emit('tokenChange', token)
  }

  /** Addresses of the account service; empty texts where none is set up. */
  get domain(): AccountAddresses {
    return getCloudHosts(this.environment).account
  }

  private get environment(): CloudEnvironment {
    if (this.env === CLIENT_ENV.PROD) return 'production'
    if (this.env === CLIENT_ENV.TEST) return this.area === 'us' ? 'test_us' : 'test'
    return 'dev'
  }

  get baseUrl(): string {
    return this.domain.page && this.domain.page + this.lang
  }
  get url(): string {
    return `${this.baseUrl}/login?${this.queryString()}`
  }
  get stuLoginUrl(): string {
    return `${this.baseUrl}/login/stu?${this.queryString()}`
  }
  get profile(): string {
    return `${this.baseUrl}/profile?ut=${encodeURIComponent(this.token)}`
  }

  getRootDomain(host?: string): string {
    return getRootDomain(host)
  }

  /** Address of an account page; nothing when there is no account service. */
  getUrl(path: string): string {
    if (!this.baseUrl) return ''
    const target = `${this.baseUrl}/${path}?${this.queryString()}`
    // Safari keeps cookies of other sites from a page, so the account page gets the token by way of a redirect.
    const isSafari = /safari/i.test(navigator.userAgent) && !/chrom|crios|android|edg/i.test(navigator.userAgent)
    if (!isSafari || !isCrossSite(this.baseUrl, location.href)) return target
    return `${this.baseUrl}/authcb?ut=${encodeURIComponent(this.token)}&r=${encodeURIComponent(target)}`
  }

  queryString(): string {
    const query = new URLSearchParams()
    const add = (name: string, value: unknown) => value && query.append(name, String(value))
    add('platform', this.platform)
    add('redirect', this.redirect)
    add('mode', this.mode !== PAGE_MODE.PAGE && this.mode)
    add('switchHost', !this.showSwitchHost && 'false')
    add('switchLoginRegister', !this.showSwitchLoginRegister && '0')
    add('socialLogin', !this.showSocialLogin && '0')
    add('onlyPhone', this.onlyPhoneLogin && '1')
    add('uls', this.useLocalstorage && '1')
    add('rl', this.useReLogin && '1')
    add('logo', this.logo)
    add('textLogo', this.textLogo)
    add('subTextLogo', this.subTextLogo)
    add('hideLogo', this.hideLogo && '1')
    add('footerText', this.footerText)
    add('orgCode', this.orgCode)
    add('appVersion', this.appVersion)
    add('system', this.system)
    add('origin', this.ownOrigin)
    add('customImage', this.customImage)
    if (this.cookies) {
      add('sameSite', this.cookies.sameSite)
      add('secure', String(!!this.cookies.secure))
    }
    return query.toString()
  }
}
