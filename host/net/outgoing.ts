import http, { type ClientRequest, type IncomingMessage } from 'node:http'
import https from 'node:https'
import type { HostContext } from '../bridge/service'

export type MachineAddressOf = HostContext['machineAddress']

/** Opens a request to a machine or a cloud service, wherever its address really leads. */
export function openRequest(url: URL, options: http.RequestOptions, machineAddress: MachineAddressOf): ClientRequest {
  const isSecure = url.protocol === 'https:'
  const name = url.hostname.replace(/^\[|\]$/g, '')
  return (isSecure ? https : http).request({
    ...machineAddress(name, Number(url.port) || (isSecure ? 443 : 80)),
    servername: isSecure ? name : undefined,
    path: url.pathname + url.search,
    ...options,
    // A kept connection may be closed by the machine just as the next request leaves.
    agent: false,
    headers: { ...options.headers, host: url.host },
  })
}

export function responseOf(request: ClientRequest) {
  return new Promise<IncomingMessage>((resolve, reject) => request.once('response', resolve).on('error', reject))
}

export async function readText(stream: AsyncIterable<Buffer>) {
  const chunks: Buffer[] = []
  for await (const chunk of stream) chunks.push(chunk)
  return Buffer.concat(chunks).toString('utf8')
}
