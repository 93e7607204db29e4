import type { DomainRecord } from '@/common/cloud-config'
import { openBrowser } from '../open-browser'
import { services } from '../services'
import { getDomain } from './domains'

/** Shows one of the maker's help pages in the user's language. */
export const openHelpPage = (page: keyof DomainRecord, more: Record<string, string> = {}): Promise<void> => {
  const query = new URLSearchParams({ linkType: 'help', lang: services.localization.local, ...more })
  return openBrowser(`${getDomain().domain[page]}?${query}`)
}
