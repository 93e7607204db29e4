import { getCloudHosts } from './config'
import { getDomain, getEnvironment } from './domains'
import { cloudFileClient, cloudRequest, userHeaders } from './requests'

/** Record of the material manager; `id` names it, `channel` "/user/" marks a user's own. */
export interface CloudMaterial {
  id?: string | number
  channel?: string
  [member: string]: any
}

export interface CloudFile {
  id: string
  name: string
  /** The address of the project's file. */
  url: string
  /** The address of its picture. */
  cover: string
  /** The model of the machine for which it was made. */
  deviceExtID: string
  fileSize: number
  createdAt: string | number
}

export interface CloudFilePage {
  list: CloudFile[]
  limit?: number
  pagination?: { total: number }
}

export interface RecognitionTask {
  /** "generating" while it runs, "success" when it is done. */
  status: string
  result?: { boxes: any; image: string }
  params?: { image: string }
}

const mainApi = (version: 'v1' | 'v2') => `${getDomain().domain.url && getDomain().domain.url + '/' + version}`
const asUser = () => ({ baseURL: mainApi('v1'), headers: userHeaders() })

export const fetchCloudFileInfo = (current: number, pageSize: number) =>
  cloudFileClient.get<CloudFilePage>('/v1/web/my/files', { params: { current, pageSize } })
export const renameCloudFile = (id: string, name: string) =>
  cloudFileClient.patch(`/v1/web/my/file/${encodeURIComponent(id)}/name`, { name })
export const deleteCloudFile = (id: string) => cloudFileClient.delete(`/v1/web/my/file/${encodeURIComponent(id)}`)

/** `versions` is the list of the local official materials. */
export const getMaterialIncrement = (versions: unknown): Promise<{ addDetail: any[]; updateDetail: any[] }> =>
  cloudRequest({ method: 'post', baseURL: mainApi('v2'), url: '/lmr/materials/increment', data: { data: versions } })
export const getMaterialParaDetail = (
  id: string | number,
  channel?: string,
  signal?: AbortSignal,
): Promise<CloudMaterial> =>
  cloudRequest({
    baseURL: mainApi('v2'),
    url: `/lmr/material-para/${encodeURIComponent(id)}`,
    params: { channel },
    signal,
  })

export const getCustomMaterialDetail = (id: string | number): Promise<CloudMaterial> =>
  cloudRequest({ ...asUser(), url: `/lmr/my/material/${encodeURIComponent(id)}` })
export const getMyMaterials = (params: Record<string, unknown>): Promise<{ list: CloudMaterial[] }> =>
  cloudRequest({ ...asUser(), url: '/lmr/my/materials', params })
export const createCustomMaterial = (data: CloudMaterial): Promise<CloudMaterial> =>
  cloudRequest({ ...asUser(), method: 'post', url: '/lmr/material', data })
export const updateCustomMaterial = (data: CloudMaterial): Promise<CloudMaterial> =>
  cloudRequest({ ...asUser(), method: 'put', url: `/lmr/material/${encodeURIComponent(data.id ?? '')}`, data })
export const deleteCustomMaterialRequest = (id: string | number): Promise<unknown> =>
  cloudRequest({ ...asUser(), method: 'delete', url: `/lmr/material/${encodeURIComponent(id)}` })

/** Templates of the parameter test for a machine model. */
export const getParamsTemplates = (deviceModeId: string | number): Promise<{ list: any[] }> =>
  cloudRequest({
    ...asUser(),
    url: '/lmr/my/materials/params_template',
    params: { deviceModeId, current: 1, pageSize: -1, status: 'published' },
  })

/** Public lists by their names; a list in the query is its key once for each element. */
export const getDataTypeItems = (params: {
  types: string[]
  associated?: string[]
}): Promise<Record<string, { id: any; name: string; code: string; status: string; associatedItems?: any[] }[]>> =>
  cloudRequest({
    baseURL: mainApi('v1'),
    url: '/public/data/types/items',
    params,
    paramsSerializer: { indexes: null },
  })

const recognitionApi = () => ({ baseURL: getDomain().domain.commonApi, headers: userHeaders() })

export const commitRecognitionTask = (data: { image_url: string }): Promise<{ task_id: string }> =>
  cloudRequest({ ...recognitionApi(), method: 'post', url: '/easyset/v1/task/es/commit', data })
export const getRecognitionTaskStatus = (id: string): Promise<RecognitionTask> =>
  cloudRequest({ ...recognitionApi(), url: `/easyset/v1/task/es/${id}` })

export const fetchSafetyTrainingStatus = (): Promise<{ isFinish: boolean }> =>
  cloudRequest({
    baseURL: getCloudHosts(getEnvironment()).userApi,
    headers: userHeaders(),
    url: '/v1/safety/getPrizeInfo',
  })
