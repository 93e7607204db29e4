import { isMaterialSite, showMaterialSite } from './material-site'
import type { PageHost } from './page-host'

/** Opens an address beside the application. Without a click to answer to, only the system's browser can. */
function openAddress(host: PageHost, address: string) {
  const { protocol, href } = new URL(address)
  if (!/^(https?|mailto):$/.test(protocol)) throw new Error('Only web and mail addresses are opened')
  if (!navigator.userActivation.isActive) return host.call('qapp', 'openBrowser', href)
  window.open(href, '_blank', 'noopener')
  return true
}

function colourStatusBar(colour: string) {
  let meta = document.querySelector<HTMLMetaElement>('meta[name=theme-color]')
  if (!meta) {
    meta = document.createElement('meta')
    meta.name = 'theme-color'
    document.head.append(meta)
  }
  meta.content = colour
  return true
}

export const appMethods = (host: PageHost) => ({
  reloadData: () => location.reload(),
  exit() {
    window.close()
    // A tab that the user opened stays.
    location.replace('/ended?lang=' + document.documentElement.lang)
  },
  openBrowser: (url: string) => openAddress(host, url),
  updateAppVersion: (url: string) => openAddress(host, url),
  setStatusBar: colourStatusBar,
  openDebugPage: () => openAddress(host, location.origin + '/host-status'),
})

export const nativeMethods = (host: PageHost, onWebViewClosed: () => void) => ({
  openWebInApp(address: string) {
    if (!/^https?:/i.test(address)) throw new Error('Only web addresses are opened')
    if (isMaterialSite(address)) return showMaterialSite(address, onWebViewClosed)
    // The other tab is left when the user is back here.
    window.addEventListener('focus', onWebViewClosed, { once: true })
    return openAddress(host, address)
  },
  isNetConnection: () => navigator.onLine,
  generateImpactFeedback: () => navigator.vibrate?.(20) ?? false,
  print: () => window.print(),
})
