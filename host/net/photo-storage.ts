import { stat } from 'node:fs/promises'
import type { PhotoUpload } from '@/common/photo-upload'
import { mimeType } from '../server/mime'
import { dataOf } from './cloud-answer'
import { encodePart, signedHeaders, type StorageKey } from './s3-signature'
import { uploadToStorage, uploadPieces, type Piece, type UploadOptions } from './upload'

/** Key that the cloud lends for one upload. */
interface Credential extends Omit<StorageKey, 'region'> {
  /** Goes with the key; for a blob storage it is the signed query of the address. */
  stsToken: string
  /** Public address of the storage. */
  host: string
  ossConfig: {
    ossType: number
    region: string
    bucket: string
    prefixDir: string
    /** Takes the bytes. */
    ossHost: string
  }
}
type Sending = Pick<UploadOptions, 'machineAddress' | 'signal' | 'onProgress'>
type Photo = Pick<PhotoUpload, 'file' | 'path' | 'type'>

const CREDENTIAL = '/v1/web/storage/credential'
const PUBLIC_TOKEN = '/v1/public/storage/token'
const PUBLIC_CREDENTIAL = '/v1/public/storage/credential'

/** Storages refuse smaller parts, but for the last. */
const PART_SIZE = 8 * 1024 ** 2
const CLEANING_TIME = 10_000

/** Simulated storages speak plain HTTP, and say so. */
const addressOf = (host: string, ...path: string[]) =>
  [host.includes('://') ? host : `https://${host}`, ...path.join('/').split('/').map(encodePart)].join('/')

/** Sends a file to the maker's storage, and answers where it is found. No error tells what the credential holds. */
export async function storePhoto(about: PhotoUpload, sending: Sending): Promise<string> {
  const credential = await askCredential(about, sending)
  const photo = { ...about, type: about.type || mimeType(about.name) }
  const { ossType } = credential.ossConfig
  if (ossType === 0) return storeInParts(credential, photo, sending)
  if (ossType === 2) return storeBlob(credential, photo, sending)
  throw new Error(`the cloud names an unknown kind of storage: ${ossType}`)
}

async function askCredential(about: PhotoUpload, { machineAddress, signal }: Sending): Promise<Credential> {
  async function ask(path: string, question: object, uToken = '') {
    const headers = { 'content-type': 'application/json;charset=UTF-8', uToken }
    return dataOf(
      await uploadPieces(about.cloud + path, [JSON.stringify(question)], { machineAddress, signal, headers }),
    )
  }
  if ('token' in about) return ask(CREDENTIAL, { bucket: about.bucket }, about.token)
  const { token } = await ask(PUBLIC_TOKEN, { appKey: about.appKey })
  return ask(PUBLIC_CREDENTIAL, { token })
}

async function storeBlob({ host, stsToken, ossConfig }: Credential, { file, path, type }: Photo, sending: Sending) {
  const place = [ossConfig.bucket, ossConfig.prefixDir + path]
  const headers = { 'content-type': type, 'x-ms-blob-type': 'BlockBlob' }
  const address = `${addressOf(ossConfig.ossHost, ...place)}?${stsToken}`
  await uploadToStorage(address, [{ file }], { ...sending, method: 'PUT', headers })
  return addressOf(host, ...place)
}

async function storeInParts(credential: Credential, { file, path, type }: Photo, sending: Sending) {
  const { host, stsToken, ossConfig } = credential
  const name = ossConfig.prefixDir + path
  const { machineAddress, signal } = sending

  async function ask(
    method: string,
    query: Record<string, string>,
    pieces: Piece[],
    more: Partial<UploadOptions> = {},
  ) {
    const address = new URL(addressOf(ossConfig.ossHost, ossConfig.bucket, name))
    address.search = String(new URLSearchParams(query))
    const given = { 'content-type': type, 'x-amz-security-token': stsToken }
    const headers = signedHeaders(method, address, given, { ...credential, region: ossConfig.region })
    return uploadToStorage(address.href, pieces, { machineAddress, signal, ...more, method, headers })
  }

  const { text } = await ask('POST', { uploads: '' }, [])
  const uploadId = /<UploadId>(.+?)</.exec(text)?.[1]
  if (!uploadId) throw new Error('the storage has begun no upload')
  try {
    const { size } = await stat(file)
    const parts: string[] = []
    for (let start = 0; start < size || !parts.length; start += PART_SIZE) {
      const end = Math.min(start + PART_SIZE, size)
      const partNumber = String(parts.length + 1)
      const onProgress = (share: number) => sending.onProgress?.((start + share * (end - start)) / size)
      const { headers } = await ask('PUT', { partNumber, uploadId }, [{ file, start, end }], { onProgress })
      parts.push(`<Part><PartNumber>${partNumber}</PartNumber><ETag>${headers.etag}</ETag></Part>`)
    }
    const joined = await ask('POST', { uploadId }, [
      `<CompleteMultipartUpload>${parts.join('')}</CompleteMultipartUpload>`,
    ])
    // A storage may begin its answer before it has joined them.
    if (joined.text.includes('<Error>')) throw new Error('the storage could not join the parts')
  } catch (error) {
    const own = { signal: AbortSignal.timeout(CLEANING_TIME) }
    void ask('DELETE', { uploadId }, [], own).catch(() => undefined)
    throw error
  }
  return addressOf(host, name)
}
