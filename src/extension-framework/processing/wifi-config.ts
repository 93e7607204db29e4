import type { DeviceExt } from '../core/device-ext'

export interface HttpCallRow {
  name: string
  url?: string
  port?: string
  method?: string
  headers?: Record<string, string>
  params?: Record<string, string>
  transformResult?: (body: any) => any
}

type HttpCall = (options?: { params?: Record<string, string>; data?: unknown }) => Promise<any>
type Request = (options: object) => Promise<any>

/** The application's request takes an answer without the cloud's envelope for a refusal: machines have none. */
function asAnswer(reason: unknown): unknown {
  if (reason instanceof Error) throw reason
  return reason
}

/** One function for each row; the rows' own headers and the caller's parameters win. */
export function buildHttpApis(rows: HttpCallRow[], address: string, request: Request): Record<string, HttpCall> {
  const call = ({ url = '', port = '8080', method = 'post', ...row }: HttpCallRow): HttpCall =>
    async function send({ params, data } = {}) {
      const body = await request({
        baseURL: `http://${address}:${port}`,
        url,
        method,
        headers: row.headers ?? { 'Content-Type': 'application/json' },
        params: { ...row.params, ...params },
        data,
      }).catch(asAnswer)
      return row.transformResult ? row.transformResult(body) : body
    }
  return Object.fromEntries(rows.map((row) => [row.name, call(row)]))
}

/** A machine on its own hotspot always has this address. */
const HOTSPOT_ADDRESS = '192.168.40.1'
const TEXT = { 'Content-Type': 'text/plain;charset=UTF-8' }
const ROWS: HttpCallRow[] = [
  { name: 'configWifi', url: '/net', params: { action: 'connsta' }, headers: TEXT },
  { name: 'setWifi', url: '/net/set_wifi' },
  { name: 'setWifiBZ1New', url: '/net/setWifi' },
]
const TAKES_RECORD = ['NL3', 'HW2', 'HW3', 'VR1', 'QX405']

/** Tells a new machine the home network while the phone is on the machine's own. */
export class WifiConfig {
  constructor(private readonly ext: DeviceExt) {}

  private async send(name: string, data: unknown): Promise<any> {
    const apis = buildHttpApis(ROWS, HOTSPOT_ADDRESS, (options) => this.ext.appContext.utils.request(options))
    try {
      return (await apis[name]({ data })) ?? true
    } catch (error: any) {
      // The request holds the password: only the failure's own words are logged.
      this.ext.logError(`Error in API [${name}]:`, error?.name, error?.response?.status, error?.message)
      return undefined
    }
  }

  private async sendRecord(name: string, username: string, passwd: string): Promise<boolean> {
    const reply = await this.send(name, { username, passwd })
    return reply !== undefined && !(reply instanceof Error)
  }

  configWifiToBZ1 = (ssid: string, password: string) => this.sendRecord('setWifiBZ1New', ssid, password)
  configWifiToNew = (ssid: string, password: string) => this.sendRecord('setWifi', ssid, password)

  /** Its hotspot is gone before it could answer. */
  async configWifiToNL1(ssid: string, password: string): Promise<boolean> {
    await this.send('configWifi', `"${ssid}" "${password}"`)
    return true
  }

  async configWifiToOther(ssid: string, password: string): Promise<boolean> {
    return (await this.send('configWifi', `${ssid} ${password}`))?.result === 'ok'
  }

  setWifiInfoByExtId(ssid: string, password: string, model: string): Promise<boolean> {
    if (model === 'BZ1') return this.configWifiToBZ1(ssid, password)
    if (model === 'NL1') return this.configWifiToNL1(ssid, password)
    if (TAKES_RECORD.includes(model)) return this.configWifiToNew(ssid, password)
    return this.configWifiToOther(ssid, password)
  }
}
