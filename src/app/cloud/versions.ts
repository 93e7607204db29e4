import { compareVersion, parseVersion } from '@/common/versions'
import { apiRequest } from '../http/api-request'
import { DeApi } from '../services/de-api'
import { getDomain } from './domains'

const ADVICE_FORCE = 1

export interface ChangeLog {
  zh?: string
  en?: string
  [language: string]: string | undefined
}

/** Result of a version check. */
export interface UpdateCheckResult {
  shouldUpdate: boolean
  latestVersion: string
  downloadUrl: string[]
  md5List: string[]
  subVersions?: Record<string, unknown>
  changeLog: ChangeLog
  forceUpdate: boolean
  /** The update needs a newer application. */
  appVersionLow: boolean
}

/**
 * Condition under which the service offers a content, for example {key: "mobileVersion", op: "==", values: "2.1.0"}.
 */
export interface VersionFilter {
  key: string
  op: string
  values: string | string[]
}

/** The filters that leave only what this application can use. */
export const forThisApplication = (platform = 'mobile'): VersionFilter[] => [
  { key: `${platform}Version`, op: '<=', values: [DeApi.version] },
  { key: 'platform', op: 'include', values: [platform] },
]

export interface CheckOptions {
  /** The name of a stored value by which a developer replaces the version. */
  mockKey?: string
  extraFilter?: VersionFilter[]
  /** Serial number of what the content is for. */
  deviceId?: string
  checkSubVersion?: (extra: Record<string, unknown>) => boolean
}

interface ContentFile {
  url: string
  md5: string
}

function toContentVersion(version: string): string {
  const numbers = typeof version === 'string' && version ? parseVersion(version) : undefined
  if (!numbers) throw `[lmr error] can't parse version '${version}'`
  return numbers.join('.')
}

function askVersions(path: string, body: Record<string, unknown>) {
  const deviceId = localStorage.getItem('mockUpdateDeviceId') || body.deviceId || ''
  return apiRequest({
    baseURL: getDomain().domain.commonApi,
    url: path,
    type: 'post',
    data: { domain: 'lmr', region: 'en', ...body, deviceId },
  })
}

const isAppTooOld = (needed: string | undefined, version: string) => !!needed && compareVersion(version, needed) === -1

/** Asks whether a content is newer than the given version; null when it is not. */
export async function checkResourceVersion(
  version: string,
  contentId: string,
  { mockKey, extraFilter = [], deviceId, checkSubVersion }: CheckOptions = {},
): Promise<UpdateCheckResult | null> {
  const contentVersion = toContentVersion((mockKey && localStorage.getItem(mockKey)) || version)
  const answer = await askVersions('/efficacy/v1/package/version/latest', {
    contentId,
    contentVersion,
    extraFilter,
    deviceId,
  })
  const { version: latestVersion = '', advice, extra, contents, description } = answer ?? {}
  const { minMobileAppVersion, ...subVersions } = extra ?? {}
  const isNewer = compareVersion(latestVersion, contentVersion) === 1 || checkSubVersion?.(extra ?? {}) === true
  if (!isNewer || !contents?.length) return null
  return {
    shouldUpdate: true,
    latestVersion,
    downloadUrl: contents.map(({ url }: ContentFile) => url),
    md5List: contents.map(({ md5 }: ContentFile) => md5),
    subVersions,
    changeLog: description,
    forceUpdate: advice === ADVICE_FORCE,
    appVersionLow: isAppTooOld(minMobileAppVersion, DeApi.version),
  }
}
