import { randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startCloud, type Cloud } from '../../machines/cloud/cloud'
import { createTestContext } from '../services/test-context'
import { storePhoto } from './photo-storage'
import { signedHeaders } from './s3-signature'

const { context, remove } = createTestContext()
let cloud: Cloud
beforeAll(async () => {
  cloud = await startCloud()
})
afterAll(async () => {
  await cloud.close()
  remove()
})

async function signIn() {
  const body = JSON.stringify({ email: 'ada@example.com', password: 'correct horse' })
  const headers = { 'Content-Type': 'application/json' }
  const answer = await fetch(`${cloud.url}/pages/account/session`, { method: 'POST', headers, body })
  return ((await answer.json()) as any).data.token as string
}

test('a photo goes to the storage that the cloud names, whole, with its way told', async () => {
  const file = join(context.folders.root, 'bed.png')
  // More than one part.
  writeFileSync(file, randomBytes(20_000_000))
  const about = { cloud: cloud.url, file, name: 'bed.png', type: '', path: 'smartFill/ü (1)/bed' }
  for (const access of [{ token: await signIn(), bucket: 'lmr-storage' }, { appKey: 'ABCDEFGHIJKL' }]) {
    const shares: number[] = []
    const onProgress = (share: number) => void shares.push(share)
    const { machineAddress } = context
    const { signal } = new AbortController()
    const address = await storePhoto({ ...about, ...access }, { machineAddress, signal, onProgress })
    expect(Buffer.from(await (await fetch(address)).arrayBuffer()).equals(readFileSync(file))).toBe(true)
    expect(shares.at(-1)).toBe(1)
    expect(shares).toEqual(shares.toSorted((a, b) => a - b))
  }
})

test('nobody sends without the right', async () => {
  const file = join(context.folders.root, 'a.png')
  writeFileSync(file, 'a')
  const about = { cloud: cloud.url, file, name: 'a.png', type: '', path: 'a', token: 'stolen', bucket: 'lmr-storage' }
  const { signal } = new AbortController()
  await expect(storePhoto(about, { machineAddress: context.machineAddress, signal })).rejects.toThrow('no longer valid')
})

test('requests are signed as object storages read it', () => {
  // The published example.
  const { authorization } = signedHeaders(
    'GET',
    new URL('https://examplebucket.s3.amazonaws.com/test.txt'),
    { range: 'bytes=0-9', 'x-amz-content-sha256': 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855' },
    {
      accessKeyId: 'AKIAIOSFODNN7EXAMPLE',
      accessKeySecret: 'wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY',
      region: 'us-east-1',
    },
    new Date('2013-05-24T00:00:00Z'),
  )
  expect(authorization).toContain('Signature=f0e8bdb87c964420e857bd35b5d6ed310bd44f0170aba48dd91039c6036bdb41')
})
