import axios, {
  AxiosError,
  type AxiosAdapter,
  type AxiosResponse,
  type InternalAxiosRequestConfig,
  type ParamsSerializerOptions,
} from 'axios'
import { fileServerAddress } from '../files/file-server'

const PROXY_PATH = '/native_proxy'
/** The host sets it when the machine or service did not answer, apart from an answer with the same status. */
const FAILURE_HEADER = 'x-proxy-failure'

/** Sends a request through the host: a browser may not ask machines and cloud services itself. */
export const proxyAdapter: AxiosAdapter = async (config) => {
  const proxied = throughProxy(config)
  const send = axios.getAdapter(axios.defaults.adapter, proxied)
  let response: AxiosResponse
  try {
    response = await send(proxied)
  } catch (error) {
    if (error instanceof AxiosError) {
      error.config = config
      if (error.response) throw findMissingAnswer(error.response, config) ?? error
    }
    throw error
  } finally {
    // Answers and errors carry their request with them, and end up in logs.
    config.headers.delete('uToken')
  }
  const failure = findMissingAnswer(response, config)
  if (failure) throw failure
  response.config = config
  return response
}

function throughProxy(config: InternalAxiosRequestConfig): InternalAxiosRequestConfig {
  const { baseURL, url, params, paramsSerializer, method = 'get', timeout = 0 } = config
  const target = axios.getUri({ baseURL, url, params, paramsSerializer: writeExactly(paramsSerializer) })
  const server = fileServerAddress()
  if (server && target.startsWith(server + '/')) return config
  // Without an address, as with a cloud that is not set up, the request would end at our own host.
  if (!/^https?:\/\/[^/?#]/i.test(target))
    throw new AxiosError(`no address for "${target}"`, AxiosError.ERR_INVALID_URL, config)

  const split = (target + '?').indexOf('?')
  const query = [
    target.slice(split + 1),
    `req_target_url=${encodeURIComponent(target.slice(0, split))}`,
    `req_time_out=${timeout}`,
  ]
  // Some machines expect a body with GET, which a browser drops.
  const hidesBody = config.data != null && /^(get|head)$/i.test(method)
  if (hidesBody) query.push(`req_method=${method}`)

  return {
    ...config,
    baseURL: undefined,
    url: `${server}${PROXY_PATH}?${query.filter(Boolean).join('&')}`,
    method: hidesBody ? 'post' : method,
    params: undefined,
    paramsSerializer: undefined,
  }
}

/** Machines read a query literally, so "+" for a blank would change a command. */
function writeExactly(serializer: InternalAxiosRequestConfig['paramsSerializer']): ParamsSerializerOptions {
  if (typeof serializer === 'function') return { serialize: serializer }
  return { encode: (value) => encodeURIComponent(value), ...serializer }
}

function findMissingAnswer({ headers }: AxiosResponse, config: InternalAxiosRequestConfig): AxiosError | undefined {
  const failure = headers[FAILURE_HEADER]
  if (failure === 'timeout')
    return new AxiosError(`timeout of ${config.timeout}ms exceeded`, AxiosError.ECONNABORTED, config)
  return failure && new AxiosError('Network Error', AxiosError.ERR_NETWORK, config)
}
