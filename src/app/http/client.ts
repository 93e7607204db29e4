import axios, { type AxiosInstance, type CreateAxiosDefaults } from 'axios'
import { proxyAdapter } from './proxy'

/** Every request to machines and cloud services leaves the page through a client made here. */
export function createHttpClient(defaults: CreateAxiosDefaults = {}): AxiosInstance {
  return axios.create({ adapter: proxyAdapter, ...defaults })
}

export const httpClient = createHttpClient({ timeout: 60_000 })
