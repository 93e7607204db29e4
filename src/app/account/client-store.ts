import { readCookie, writeCookie, type CookieSettings } from './cookies'

const YEAR_MINUTES = 60 * 24 * 365

export interface ClientStoreCookies extends CookieSettings {
  /** Minutes. */
  lifetime?: number
}

/** Storage of the account client's token and language: cookies or the page's own. */
export class ClientStore {
  private cookies: ClientStoreCookies | null = null

  useCookies(settings: ClientStoreCookies): void {
    this.cookies = settings
  }

  get(key: string): string {
    return this.cookies ? readCookie(key) : (localStorage.getItem(key) ?? '')
  }

  set(key: string, value: string): void {
    if (!this.cookies) return localStorage.setItem(key, value)
    writeCookie(key, value, (this.cookies.lifetime ?? YEAR_MINUTES) * 60, this.cookies)
  }

  remove(key: string): void {
    if (this.cookies) writeCookie(key, '', 0, this.cookies)
    else localStorage.removeItem(key)
  }
}
