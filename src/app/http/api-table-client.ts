import type { AxiosInstance, AxiosRequestConfig } from 'axios'
import { createHttpClient } from './client'

type TableCall = (...args: any[]) => Promise<any>

const METHODS = { GET: 'get', POST: 'post', PUT: 'put', PATCH: 'patch', DELETE: 'delete' } as const

/** A JSON client that takes only status 200 with code 0 for an answer, and rejects with any other body. */
export class ApiTableClient {
  readonly http: AxiosInstance

  constructor() {
    this.http = createHttpClient({
      timeout: 30_000,
      headers: { 'Content-Type': 'application/json;charset=UTF-8' },
      transformRequest: [(data) => (data === undefined ? undefined : JSON.stringify(data))],
      validateStatus: () => true,
    })
    this.http.interceptors.response.use(({ status, data }) => {
      if (status === 200 && data?.code === 0) return data.data
      throw data
    })
  }

  /** Turns texts such as "/user/basic GET" into calls that take what the client's method takes after the address. */
  apis<Name extends string>(table: Record<Name, string>): Record<Name, TableCall> {
    const calls = {} as Record<Name, TableCall>
    for (const name in table) {
      const [url, method = 'GET'] = table[name].split(' ')
      const member = METHODS[method.toUpperCase() as keyof typeof METHODS]
      calls[name] = member
        ? (...args) => (this.http[member] as TableCall)(url, ...args)
        : () => this.http.request({ url, method } as AxiosRequestConfig)
    }
    return calls
  }
}
