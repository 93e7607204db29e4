import type { CloudArea, CloudEnvironment, DomainRecord } from '@/common/cloud-config'
import { sharedCookieSettings } from '../account/cookies'
import { PassportClient } from '../account/passport-client'
import { CLIENT_ENV, DOMAIN_SPACE, LMR_PLATFORM, PAGE_MODE, type ClientEnv } from '../account/passport-types'
import { getCloudHosts, getConfiguredArea } from './config'

const COOKIE_LIFETIME = 60 * 24 * 365

/** Developers choose the environment on the debug page; an unknown value is production. */
const ENVIRONMENTS: Record<CloudEnvironment, { materials: string; env: ClientEnv; area?: CloudArea }> = {
  production: { materials: 'localMaterials', env: CLIENT_ENV.PROD },
  test: { materials: 'localMaterials_testEnv', env: CLIENT_ENV.TEST, area: 'cn' },
  test_us: { materials: 'localMaterials_testUSEnv', env: CLIENT_ENV.TEST, area: 'us' },
  dev: { materials: 'localMaterials_devEnv', env: CLIENT_ENV.DEV, area: 'cn' },
}

export function getEnvironment(): CloudEnvironment {
  const stored = localStorage.getItem('testEnv') ?? ''
  return Object.hasOwn(ENVIRONMENTS, stored) ? (stored as CloudEnvironment) : 'production'
}

let accountClient: PassportClient | undefined

function getAccountClient() {
  accountClient ??= new PassportClient({
    domainSpace: DOMAIN_SPACE.QUORVEL,
    platform: LMR_PLATFORM,
    mode: PAGE_MODE.WIN,
    area: getConfiguredArea(),
    adaptWindow: true,
  })
  return accountClient
}

interface Domain {
  domain: DomainRecord
  /** Name of the local file of official materials. */
  LOCAL_MATERIALS: string
  client: PassportClient
}

export function getDomain(): Domain {
  const environment = getEnvironment()
  const { materials, env, area } = ENVIRONMENTS[environment]
  const client = getAccountClient()
  client.settings.cookieConfig = { ...sharedCookieSettings(), lifetime: COOKIE_LIFETIME }
  client.settings.env = env
  if (area) client.settings.area = area
  return { domain: getCloudHosts(environment).domain, LOCAL_MATERIALS: materials, client }
}

/** API host of the user's area, or of the chosen test environment. */
export function getApiBaseUrl(): string {
  return getCloudHosts(getEnvironment()).api[getAccountClient().settings.area]
}
