export interface CookieSettings {
  sameSite?: 'None' | 'Lax' | 'Strict'
  secure?: boolean
  domain?: string
}

/** The host itself when it has at most two labels, else its last two. */
export function getRootDomain(host = location.hostname): string {
  return host.split('.').slice(-2).join('.')
}

/** Browsers refuse a cookie whose domain is an IP address or a single label, and then forget a sign-in on reload. */
function acceptsDomain(host: string) {
  return host.includes('.') && !/^[\d.]+$/.test(host) && !host.includes(':')
}

/** Cookies that every page of the site's root domain sees, where the page has one. */
export function sharedCookieSettings(): CookieSettings {
  // Only a secure cookie may travel across sites, and only a secure page may set one.
  const secure = location.protocol === 'https:'
  return {
    sameSite: secure ? 'None' : 'Lax',
    secure,
    domain: acceptsDomain(location.hostname) ? '.' + getRootDomain() : undefined,
  }
}

export function readCookie(name: string): string {
  const pair = document.cookie.split('; ').find((item) => item.startsWith(name + '='))
  return pair ? decodeURIComponent(pair.slice(name.length + 1)) : ''
}

export function writeCookie(name: string, value: string, seconds: number, settings = sharedCookieSettings()): void {
  const { sameSite, secure, domain } = settings
  const parts = [`${name}=${encodeURIComponent(value)}`, 'Path=/', `Max-Age=${seconds}`]
  if (domain) parts.push(`Domain=${domain}`)
  if (sameSite) parts.push(`SameSite=${sameSite}`)
  if (secure) parts.push('Secure')
  document.cookie = parts.join('; ')
}
