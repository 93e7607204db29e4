import { application } from './activity'
import { element, openLayer } from './layer'
import style from './material-site.css?inline'

const TEXTS = {
  en: { title: 'Materials', back: 'Back' },
  zh: { title: '材料', back: '返回' },
}

/** Whether the address belongs to the maker's material site, which may choose a material for the open project. */
export function isMaterialSite(address: string): boolean {
  const site: string = application.openApi?.materialSite?.() ?? ''
  return URL.canParse(site) && `${new URL(address)}`.startsWith(`${new URL(site)}`.replace(/\/*$/, '/'))
}

/** Shows it over the page: another tab could not answer. */
export function showMaterialSite(address: string, onClosed: () => void): true {
  const frame = element('iframe', { src: address, title: TEXTS.en.title })
  const { origin } = new URL(address)
  const listen = (event: MessageEvent) => {
    if (event.source !== frame.contentWindow || event.origin !== origin) return
    if (event.data?.type !== 'webCommandSelectMaterial') return
    close()
    application.openApi?.loadMaterial?.(event.data)
  }
  addEventListener('message', listen)
  const close = openLayer({
    ...TEXTS[document.documentElement.lang.startsWith('zh') ? 'zh' : 'en'],
    style,
    content: [frame],
    onClose() {
      removeEventListener('message', listen)
      onClosed()
    },
  })
  return true
}
