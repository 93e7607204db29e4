import { getCurrentInstance, type PropType } from 'vue'
import { kitServices, openLink } from './services'

/** Properties of buttons and cells that lead somewhere: a route, or a web address. */
export const linkProps = {
  to: [String, Object] as PropType<string | object>,
  url: String,
  replace: Boolean,
}

export interface LinkProps {
  to?: string | object
  url?: string
  replace?: boolean
}

export const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address)

/** Where a link leads: to a web address, or to a page of the maker's help. */
export const linkAddress = (href = ''): string => (isWebAddress(href) ? href : href && kitServices.helpAddress(href))

export function useLink(props: LinkProps): () => void {
  const proxy = getCurrentInstance()?.proxy as { $router?: { push(to: unknown): void; replace(to: unknown): void } }
  return () => {
    if (props.to) proxy.$router?.[props.replace ? 'replace' : 'push'](props.to)
    else if (props.url && isWebAddress(props.url)) openLink(props.url)
  }
}
