import type { AxiosRequestConfig, AxiosResponse } from 'axios'
import type { Envelope } from '../http/api-request'
import { createHttpClient, httpClient } from '../http/client'
import { appLogger } from '../log/app-logger'
import { getDomain } from './domains'
import { getStoredUToken, handleExpiredToken } from './token'

const JSON_TYPE = 'application/json;charset=UTF-8'

export function userHeaders() {
  return { 'content-type': JSON_TYPE, uToken: getStoredUToken() }
}

/** Resolves with the `data` of an answer with code 0; any other answer rejects whole. */
export async function cloudRequest<T = any>(settings: AxiosRequestConfig): Promise<T> {
  const { data: answer } = await httpClient.request<Envelope<T>>({ method: 'get', ...settings })
  if (answer?.code === 0) return answer.data as T
  if (answer) handleExpiredToken(answer)
  throw answer
}

const files = createHttpClient({ timeout: 60_000, headers: { 'content-type': JSON_TYPE } })

async function answerOf<T>(response: Promise<AxiosResponse<Envelope<T>>>): Promise<Envelope<T>> {
  try {
    const { data } = await response
    if (data?.code) handleExpiredToken(data)
    return data
  } catch (error) {
    appLogger.error('cloud files', String(error))
    throw error
  }
}

function fileSettings(settings?: AxiosRequestConfig): AxiosRequestConfig {
  // A list in the query is its key once for each element.
  return { baseURL: getDomain().domain.url, paramsSerializer: { indexes: null }, headers: userHeaders(), ...settings }
}

/** Client of the user's cloud files: it resolves with every answer, and its callers read the code. */
export const cloudFileClient = {
  get: <T = any>(path: string, settings?: AxiosRequestConfig) => answerOf<T>(files.get(path, fileSettings(settings))),
  patch: <T = any>(path: string, body?: unknown, settings?: AxiosRequestConfig) =>
    answerOf<T>(files.patch(path, body, fileSettings(settings))),
  delete: <T = any>(path: string, settings?: AxiosRequestConfig) =>
    answerOf<T>(files.delete(path, fileSettings(settings))),
}
