import { createHash, randomBytes } from 'node:crypto'
import { createReadStream, existsSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { readBytes } from '../http'
import type { Records } from './records'
import { asUser, Refusal, type Call, type Routes } from './routes'

const FORBIDDEN = 403
const NOT_FOUND = 404
const LARGEST_PART = 64 * 1024 ** 2
const REGION = 'here'

/** Where a photo lies; its name is the end of its address. */
export const photoFile = (records: Records, name: string) =>
  records.filePath(createHash('sha1').update(name).digest('hex'))

const secret = () => randomBytes(18).toString('base64url')

/** Storage of photos: users' go part by part to an object storage, public ones in one piece to a blob storage. */
export function photoRoutes(records: Records, baseUrl: () => string): Routes {
  /** Bucket that each key may write to, and the key's token, by its id. */
  const keys = new Map<string, { token: string; bucket: string }>()
  const tokens = new Set<string>()
  const uploads = new Map<string, Buffer[]>()

  const storage = () => `${baseUrl()}/photos`
  const fileOf = (name: string) => photoFile(records, name)

  function lend(ossType: 0 | 2, bucket: string) {
    const accessKeyId = secret()
    const token = secret()
    keys.set(accessKeyId, { token, bucket })
    const isBlob = ossType === 2
    return {
      accessKeyId,
      accessKeySecret: secret(),
      stsToken: isBlob ? `key=${accessKeyId}&sig=${token}` : token,
      host: isBlob ? storage() : `${storage()}/${bucket}`,
      ossConfig: { ossType, region: REGION, bucket, prefixDir: 'uploads/', ossHost: storage() },
    }
  }

  function mayWrite({ headers }: IncomingMessage, query: URLSearchParams, name: string) {
    const [, signer = ''] =
      /^AWS4-HMAC-SHA256 Credential=([\w-]+)\/\d{8}\/here\/s3\//.exec(headers.authorization ?? '') ?? []
    const key = keys.get(query.get('key') ?? signer)
    if (!key || !name.startsWith(`${key.bucket}/`)) return false
    return key.token === (query.get('sig') ?? headers['x-amz-security-token'])
  }

  /** Storages have an envelope of their own. */
  const answer = (response: ServerResponse, status: number, text = '', headers = {}) =>
    void response.writeHead(status, { 'Content-Type': 'application/xml', ...headers }).end(text)

  const forWriters = (write: (call: Call, name: string, upload: Buffer[] | undefined) => unknown) => (call: Call) => {
    const { path, query, request, response } = call
    const [name] = path
    if (!mayWrite(request, query, name)) return answer(response, FORBIDDEN, '<Error><Code>AccessDenied</Code></Error>')
    return write(call, name, uploads.get(query.get('uploadId') ?? ''))
  }

  return {
    'POST /v1/web/storage/credential': asUser(({ body }) => lend(0, String(body.bucket))),
    'POST /v1/public/storage/token'({ body }) {
      if (!/^\w{12}$/.test(body.appKey)) throw new Refusal(FORBIDDEN, 'This application is unknown')
      const token = secret()
      tokens.add(token)
      return { token }
    },
    'POST /v1/public/storage/credential'({ body }) {
      if (!tokens.delete(body.token)) throw new Refusal(FORBIDDEN, 'The token is not valid')
      return lend(2, 'public')
    },

    'GET /photos/**'({ path: [name], response }) {
      if (!existsSync(fileOf(name))) return answer(response, NOT_FOUND)
      createReadStream(fileOf(name)).pipe(response.writeHead(200, { 'Content-Type': 'application/octet-stream' }))
    },
    'POST /photos/**': forWriters(async ({ query, request, response }, name, upload) => {
      if (query.has('uploads')) {
        const id = secret()
        uploads.set(id, [])
        return answer(
          response,
          200,
          `<InitiateMultipartUploadResult><UploadId>${id}</UploadId></InitiateMultipartUploadResult>`,
        )
      }
      const list = String(await readBytes(request))
      if (!upload?.length || upload.some((part) => !list.includes(tagOf(part)))) return answer(response, 400)
      writeFileSync(fileOf(name), Buffer.concat(upload))
      uploads.delete(query.get('uploadId')!)
      answer(response, 200, '<CompleteMultipartUploadResult/>')
    }),
    'PUT /photos/**': forWriters(async ({ query, request, response }, name, upload) => {
      const bytes = await readBytes(request, LARGEST_PART)
      if (query.has('sig')) writeFileSync(fileOf(name), bytes)
      else if (upload) upload[Number(query.get('partNumber')) - 1] = bytes
      else return answer(response, NOT_FOUND)
      answer(response, 200, '', { ETag: tagOf(bytes) })
    }),
    'DELETE /photos/**': forWriters(({ query, response }) => {
      uploads.delete(query.get('uploadId') ?? '')
      answer(response, 204)
    }),
  }
}

const tagOf = (bytes: Buffer) => `"${createHash('md5').update(bytes).digest('hex')}"`
