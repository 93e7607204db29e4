import { createHash, createHmac } from 'node:crypto'

export interface StorageKey {
  accessKeyId: string
  accessKeySecret: string
  region: string
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
const signWith = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()

/** Encodes a part of an address as signatures want it: stricter than browsers do. */
export const encodePart = (text: string) =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)

/** The headers of a request together with those that prove who sends it (signature version 4 of S3). */
export function signedHeaders(
  method: string,
  { host, pathname, searchParams }: URL,
  given: Record<string, string>,
  { accessKeyId, accessKeySecret, region }: StorageKey,
  now = new Date(),
): Record<string, string> {
  const time = now.toISOString().replace(/[-:]|\.\d+/g, '')
  const day = time.slice(0, 8)
  const headers: Record<string, string> = { 'x-amz-content-sha256': 'UNSIGNED-PAYLOAD', ...given, 'x-amz-date': time }
  const all = Object.entries({ ...headers, host }).sort(([a], [b]) => (a < b ? -1 : 1))
  const names = all.map(([name]) => name).join(';')
  const query = [...searchParams].map((pair) => pair.map(encodePart).join('=')).sort()
  const lines = all.map(([name, value]) => `${name}:${value.trim()}\n`).join('')
  const request = [method, pathname, query.join('&'), lines, names, headers['x-amz-content-sha256']].join('\n')
  const scope = [day, region, 's3', 'aws4_request']
  const text = ['AWS4-HMAC-SHA256', time, scope.join('/'), sha256(request)].join('\n')
  const key = scope.reduce<string | Buffer>(signWith, `AWS4${accessKeySecret}`)
  const proof = `Credential=${accessKeyId}/${scope.join('/')},SignedHeaders=${names}`
  return { ...headers, authorization: `AWS4-HMAC-SHA256 ${proof},Signature=${signWith(key, text).toString('hex')}` }
}
