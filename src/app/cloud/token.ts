import type { Envelope } from '../http/api-request'
import { postMessageToMain } from '../services/post-message'
import { getDomain } from './domains'

export const TOKEN_EXPIRED = 20101

const TOKEN_KEY = 'uToken'
export const USER_INFO_KEY = 'userInfo'

export function getStoredUToken(): string {
  return localStorage.getItem(TOKEN_KEY) ?? ''
}

export function saveUToken(token: string): void {
  if (token) localStorage.setItem(TOKEN_KEY, token)
  else localStorage.removeItem(TOKEN_KEY)
  getDomain().client.settings.token = token
}

/** Forgets the user when a service says that the token is no longer valid. */
export function handleExpiredToken({ code }: Envelope): void {
  if (code !== TOKEN_EXPIRED) return
  localStorage.removeItem(TOKEN_KEY)
  localStorage.removeItem(USER_INFO_KEY)
  postMessageToMain('Logout', { origin: location.origin })
}
