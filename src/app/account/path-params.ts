import { omit } from 'es-toolkit'
import type { InternalAxiosRequestConfig } from 'axios'

/** Puts query members into the segments of the address that are named after them: "/user/:id". */
export function replacePathParams(config: InternalAxiosRequestConfig): InternalAxiosRequestConfig {
  const used: string[] = []
  const url = config.url?.replace(/(^|\/):([^/:&|_{}?]+)/g, (segment, slash, name) => {
    if (!Object.hasOwn(config.params ?? {}, name)) return segment
    used.push(name)
    return slash + encodeURIComponent(String(config.params[name]))
  })
  return { ...config, url, params: omit(config.params ?? {}, used) }
}
