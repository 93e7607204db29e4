/** Names that the account pages and this application exchange. */
export const PAGE_MODE = { PAGE: 'page', WIN: 'win', FULL_WIN: 'full-win' } as const
export const CLIENT_ENV = { DEV: 'dev', TEST: 'test', PROD: 'prod', LOCAL: 'local' } as const
export const DOMAIN_SPACE = { DRANFOLD: 'dranfold', QUORVEL: 'quorvel' } as const
export const SYSTEM_TYPE = { PC: 'pc', PAD: 'pad', MOBILE: 'mobile', APP: 'app', OS: 'os' } as const
export const MESSAGE_TYPE = {
  LOGIN: 'login',
  LOGOUT: 'logout',
  REGISTER: 'register',
  FINDPWD: 'findpwd',
  SWITCH_HOST: 'switchHost',
} as const
export const LMR_PLATFORM = 'lmr'

type ValueOf<T> = T[keyof T]
export type PageMode = ValueOf<typeof PAGE_MODE>
export type ClientEnv = ValueOf<typeof CLIENT_ENV>
export type DomainSpace = ValueOf<typeof DOMAIN_SPACE>
export type SystemType = ValueOf<typeof SYSTEM_TYPE>

export const POST_MESSAGE_SOURCE = 'dranfold-passport'
export const MESSAGE_ORIGIN_NAME = 'passport-client'
export const TOKEN_KEY = 'utoken'
export const LANG_KEY = 'IntlLang'

export interface SignInResult {
  type: string
  token?: string
  [member: string]: unknown
}

export interface UserInfo {
  uid: string | number
  userName?: string
  /** Address of the user's picture. */
  headpic?: string
  signature?: string
  [member: string]: unknown
}
