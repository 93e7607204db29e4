import type { ProtocolCallOptions, ProtocolRequest } from '@/common/protocol'
import type { AxiosRequestConfig } from 'axios'
import { isPlainObject } from 'es-toolkit'
import { appLogger } from '../log/app-logger'
import { httpClient } from './client'

/** Envelope of the answers of machines and cloud services; code 0 is success. */
export interface Envelope<T = any> {
  code: number
  data?: T
  message?: string
}

export type ApiRequestBase = ProtocolRequest & { baseURL?: string; [setting: string]: unknown }

/** The machine information comes back with its code, whatever that is. */
const WHOLE_ANSWER_URL = '/device/machineInfo'

function isEnvelope(body: unknown): body is Envelope {
  return isPlainObject(body) && 'code' in body
}

function mergeBody(base: unknown, own: unknown) {
  return isPlainObject(own) ? { ...(isPlainObject(base) && base), ...own } : own || base
}

/**
 * Sends one request and unwraps its answer. Another code than 0 always rejects, with the whole answer; a failed
 * transport rejects with its error or, on request, resolves with it.
 */
export async function apiRequest(
  base: ApiRequestBase,
  call: ProtocolCallOptions = {},
  errorsAsValue = false,
): Promise<any> {
  const { url = '', type = 'get', params, data, transformResult, ...settings } = base
  const { url: urlEnd, params: callParams, data: callData, ...callSettings } = call
  let refusal: Envelope
  try {
    const response = await httpClient.request({
      url: typeof urlEnd === 'string' ? url + urlEnd : url,
      method: type,
      params: { ...params, ...callParams },
      data: mergeBody(data, callData),
      ...settings,
      ...callSettings,
    } as AxiosRequestConfig)
    let result = response.data
    if (isEnvelope(result) && result.code !== 0) {
      if (url === WHOLE_ANSWER_URL) return result
      refusal = result
    } else {
      if (isEnvelope(result)) result = result.data
      return typeof transformResult === 'function' ? transformResult(result) : result
    }
  } catch (error) {
    if (error instanceof Error) delete (error as Partial<Error>).name
    if (errorsAsValue === true) return error
    throw error
  }
  throw refusal
}

/** Calls a web service, and resolves with the `data` of an answer whose code is 0. */
export async function request<T = any>(config: AxiosRequestConfig): Promise<T> {
  const { method = 'get', baseURL, url, params } = config
  // The headers stay out of the log: they hold the user's token.
  appLogger.debug('=>config', { method, baseURL, url, params })
  const { data: body } = await httpClient.request({ ...config, method })
  if (body?.code === 0) return body.data
  throw body
}
