export type CloudArea = 'cn' | 'eu' | 'us'
export type CloudEnvironment = 'production' | 'test' | 'test_us' | 'dev'

export interface DomainRecord {
  /** Main cloud API: cloud files, materials, public data, community pages. */
  url: string
  /** Content versions, remote device list, accessory list, recognition tasks. */
  commonApi: string
  passport: string
  /** Community web site. */
  projects: string
  material: string
  connectHelp: string
  accessoriesHelpCenter: string
  networkConfig: string
  networkDesc: string
  iphoneFindPwd: string
  samsungFindPwd: string
  othersFindPwd: string
  quorvelPwd: string
}

export interface AccountAddresses {
  /** Base of the account web pages; the language code follows it. */
  page: string
  api: string
  /** Page that warms the account pages up. */
  prefetch: string
}

export interface CloudHosts {
  /** Main API host of each account area. */
  api: Record<CloudArea, string>
  userApi: string
  domain: DomainRecord
  account: AccountAddresses
}

export interface CloudLinks {
  terms: string
  privacy: string
  safety: string
  helpCenter: string
  shop: string
  customParameter: string
  extensionNotes: string
  hotspotHelp: string
}

type Partially<T> = { [K in keyof T]?: T[K] extends string ? string : Partially<T[K]> }

/**
 * Addresses of the cloud services: the host's setting "cloud", which the page finds in `lathmereHost.cloud`. A plain
 * address stands for one server that answers them all; in a record, `base` does so for everything that is not named.
 * What has no address is switched off.
 */
export type CloudConfig =
  | string
  | ({
      base?: string
      area?: CloudArea
      links?: Partially<CloudLinks>
      /** Mail address of the maker's support. */
      supportMail?: string
      /** Opens the public part of the photo storage. */
      photoKey?: string
      /** Opens the own network of new machines. */
      factoryPassword?: string
    } & {
      [environment in CloudEnvironment]?: string | ({ base?: string } & Partially<CloudHosts>)
    })
