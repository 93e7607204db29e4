/** Port of a machine's HTTP interface where its call table names none. */
export const DEFAULT_DEVICE_HTTP_PORT = '8080'

export function getDeviceBaseUrl(address: string, port: string | number = DEFAULT_DEVICE_HTTP_PORT): string {
  return `http://${address}:${port}`
}

export type QueryParams = Record<string, unknown>

/** Options of one HTTP request in a call table; the HTTP client takes them as they stand. */
export interface ProtocolRequest {
  url?: string
  /** HTTP method; on command rows the command's kind, "get" or "set". */
  type?: string
  /** HTTP method; wins over `type`. */
  method?: string
  params?: QueryParams
  paramsSerializer?: (params: QueryParams) => string
  data?: unknown
  /** Milliseconds; 0 is no limit. */
  timeout?: number
  headers?: Record<string, string>
  responseType?: 'arraybuffer' | 'blob' | 'document' | 'json' | 'text' | 'stream'
  transformRequest?: ProtocolTransform | ProtocolTransform[]
  transformResponse?: ProtocolTransform | ProtocolTransform[]
  transformResult?: (result: any) => unknown
}

export type ProtocolTransform = (data: any, headers?: any) => any

export type ProtocolCommand = string | string[] | ((options: any) => string | string[])

/** One row of a machine's call table: a named operation that a link turns into a function. */
export interface ProtocolEntry extends ProtocolRequest {
  name: string
  port?: string | number
  /** Requests sent at the same time; the call answers the list of their results. */
  list?: (Partial<ProtocolEntry> & Record<string, unknown>)[]
  /** Sends the row through the link's command function instead of HTTP. */
  cmd?: ProtocolCommand
  options?: { dataTransform?: (answer: any) => unknown; [member: string]: unknown }
  ws?: boolean
  https?: boolean
}

/** Options that the caller of a table's operation may add to its row. */
export interface ProtocolCallOptions {
  /** "info" sends nothing and answers the address and the settings of the row. */
  method?: string
  url?: string
  params?: QueryParams
  data?: unknown
  signal?: AbortSignal
  timeout?: number
  headers?: Record<string, string>
  onUploadProgress?: (event: any) => void
  onDownloadProgress?: (event: any) => void
  [setting: string]: unknown
}

export type ProtocolCall = (options?: ProtocolCallOptions, errorsAsValue?: boolean) => Promise<any>

/** Carries out the command rows of a table, usually over the machine's socket. */
export type CommandRunner = (
  command: ProtocolCommand,
  options: ProtocolCallOptions | undefined,
  settings: Record<string, any>,
) => Promise<unknown>
