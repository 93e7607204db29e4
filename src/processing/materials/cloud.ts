import { getApiBaseUrl } from '@/app/cloud/domains'
import { getStoredUToken } from '@/app/cloud/token'
import { request } from '@/app/http/api-request'
import type { MaterialRecord } from './match'

const TIMEOUT = 60_000

export interface KnownMaterial {
  id: number
  updatedAt: number | string
}

const call = <T>(version: 'v1' | 'v2', method: string, path: string, more: object = {}) =>
  request<T>({ baseURL: `${getApiBaseUrl()}/${version}`, method, url: path, timeout: TIMEOUT, ...more })

const asUser = () => ({ headers: { uToken: getStoredUToken() } })

/** What is new or changed beside the materials that are known already. */
export const getUpdateMaterialNew = (known: KnownMaterial[]) =>
  call<{ addDetail?: MaterialRecord[]; updateDetail?: MaterialRecord[] }>('v2', 'POST', '/lmr/materials/increment', {
    data: { data: known },
  })

export const getMaterialDetail = (
  id: number | string,
  { channel, signal }: { channel?: string; signal?: AbortSignal },
) => call<MaterialRecord>('v2', 'GET', `/lmr/material-para/${encodeURIComponent(id)}`, { params: { channel }, signal })

export const getUserMaterials = async (): Promise<MaterialRecord[]> =>
  (
    await call<{ list: MaterialRecord[] }>('v1', 'GET', '/lmr/my/materials', {
      params: { current: 1, pageSize: -1 },
      ...asUser(),
    })
  ).list.map((material) => ({ ...material, isCustom: true }))

export const getUserMaterial = (id: number) =>
  call<MaterialRecord>('v1', 'GET', `/lmr/my/material/${encodeURIComponent(id)}`, asUser())

export const deleteUserMaterial = (id: number) =>
  call('v1', 'DELETE', `/lmr/material/${encodeURIComponent(id)}`, asUser())
