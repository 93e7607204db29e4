import type { DomainRecord } from '@/common/cloud-config'
import { openBrowser } from '../open-browser'
import { services } from '../services'
import { getDomain } from './domains'

/** Shows one of the maker's help pages in the user's language. */
export const openHelpPage = (page: keyof DomainRecord): Promise<void> =>
  openBrowser(`${getDomain().domain[page]}?linkType=help&lang=${services.localization.local}`)
