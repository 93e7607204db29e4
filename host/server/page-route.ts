import type { ServerResponse } from 'node:http'
import type { CloudConfig } from '@/common/cloud-config'
import type { Door } from './door'

/** Values that the page's own script must know before it can ask. */
interface PageValues {
  homePath: string
  version: string
  cloud?: CloudConfig
}

export interface PageSource {
  /** The script that makes the page a native page. */
  shim: string
  values(): PageValues
  html(url: string): Promise<string>
}

const inScript = (text: string) => text.replace(/<(?=\/script|!--)/gi, '\\x3C')

/**
 * Serves the page with the host's own script before any other, and the cookie that lets in older browsers and typed
 * addresses. With `?bridge=debug` the page gets no native host and reaches this one over the debug bridge.
 */
export async function sendPage(response: ServerResponse, url: string, source: PageSource, door: Door) {
  const isNative = !/[?&]bridge=debug\b/.test(url)
  const values = inScript(JSON.stringify(source.values()))
  const script = `<script>globalThis.lathmereHost = ${values};\n${isNative ? inScript(source.shim) : ''}</script>`
  const html = await source.html(url)
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'set-cookie': door.cookie(),
    'content-security-policy': "frame-ancestors 'self'",
  })
  response.end(html.replace(/<head[^>]*>/i, (head) => head + script))
}
