import type { CloudArea, CloudConfig, CloudEnvironment, CloudHosts, CloudLinks } from '@/common/cloud-config'

type EnvironmentSetting = Exclude<CloudConfig, string>[CloudEnvironment]

export const DEFAULT_AREA: CloudArea = 'cn'

function readConfig() {
  const config: CloudConfig | undefined = (globalThis as any).lathmereHost?.cloud
  return typeof config === 'string' ? { base: config } : (config ?? {})
}

/** Addresses of an environment; an empty text stands for a service that is not set up. */
export function getCloudHosts(environment: CloudEnvironment): CloudHosts {
  const config = readConfig()
  const setting: EnvironmentSetting = config[environment] ?? (environment === 'production' ? config.base : undefined)
  const hosts = typeof setting === 'string' ? { base: setting } : (setting ?? {})
  const base = hosts.base?.replace(/\/+$/, '') ?? ''
  const page = (path: string) => base && `${base}/pages/${path}`
  return {
    api: { cn: base, eu: base, us: base, ...hosts.api },
    userApi: hosts.userApi ?? base,
    domain: {
      url: base,
      commonApi: base,
      passport: base,
      projects: base,
      material: page('material'),
      connectHelp: page('connect-help'),
      accessoriesHelpCenter: page('accessories'),
      networkConfig: page('network-config'),
      networkDesc: page('network'),
      iphoneFindPwd: page('password-iphone'),
      samsungFindPwd: page('password-samsung'),
      othersFindPwd: page('password-others'),
      quorvelPwd: page('password-machine'),
      ...hosts.domain,
    },
    account: { page: page('account/'), api: base, prefetch: '', ...hosts.account },
  }
}

export function getCloudLinks(): CloudLinks {
  const { base, links } = readConfig()
  const page = (path: string) => (base ? `${base.replace(/\/+$/, '')}/pages/${path}` : '')
  return {
    terms: page('terms'),
    privacy: page('privacy'),
    safety: page('safety'),
    helpCenter: page('help'),
    shop: page('shop'),
    customParameter: page('custom-parameter'),
    extensionNotes: page('extension-notes'),
    hotspotHelp: page('hotspot'),
    ...links,
  }
}

export function getConfiguredArea(): CloudArea {
  return readConfig().area ?? DEFAULT_AREA
}

export const getSupportMail = (): string => readConfig().supportMail ?? ''

/** The key by which the maker's photo storage knows the application. */
export const getPhotoKey = (): string => readConfig().photoKey ?? 'Rk7mPz2VnT9c'

/** The password of the networks that some new machines open, until their users change it. */
export const getFactoryPassword = (): string => readConfig().factoryPassword ?? '60719384'
