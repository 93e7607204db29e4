// @vitest-environment jsdom
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import axios from 'axios'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { runSystemBack } from '@/kit/base/back-keys'
import type { HostContext } from '../../../host/bridge/service'
import { proxyRoute } from '../../../host/server/proxy-route'
import { startCloud, type Cloud } from '../../../machines/cloud/cloud'
import { fetchCloudFileInfo } from '../cloud/endpoints'
import { checkResourceVersion } from '../cloud/versions'
import { UserCenterManager } from './user-center-manager'

const server = vi.hoisted(() => ({ address: '' }))
vi.mock('../files/file-server', async (original) => ({
  ...(await original<object>()),
  fileServerAddress: () => server.address,
}))

const proxy = proxyRoute({ machineAddress: (host: string, port: number) => ({ host, port }) } as HostContext)
const host = createServer((request, response) => void proxy(request, response))
let cloud: Cloud

beforeAll(async () => {
  axios.defaults.adapter = 'http'
  // jsdom leaves the source of its messages out.
  window.postMessage = (data: unknown) =>
    void setTimeout(() => window.dispatchEvent(new MessageEvent('message', { data, source: window })))
  cloud = await startCloud()
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  server.address = `http://127.0.0.1:${(host.address() as AddressInfo).port}`
})
beforeEach(() => {
  Object.assign(globalThis, { lathmereHost: { cloud: cloud.url } })
  localStorage.clear()
})
afterAll(async () => {
  host.close().closeAllConnections()
  await cloud.close()
})

const parts = {
  getAppVersion: async () => '2.1.0',
  isPhone: () => true,
  notify: vi.fn(),
  getSerialNumber: () => undefined,
  cancelCloudTransfers: vi.fn(),
  clearCustomMaterials: vi.fn(),
}

async function post(path: string, body: object, token = '') {
  const headers = { 'content-type': 'application/json', utoken: token }
  const response = await fetch(cloud.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return ((await response.json()) as any).data
}
const signIn = async () => (await post('/pages/account/session', { email: 'ada@example.com', password: 'x' })).token

test('a sign-in outlives a restart and ends everywhere when the service no longer knows the token', async () => {
  const token = await signIn()
  const first = new UserCenterManager(parts)
  first.updateUToken(token)
  await first.requestUserInfo()
  const restarted = new UserCenterManager(parts)
  expect(restarted.uToken.value).toBe(token)
  expect(restarted.userInfo.value).toMatchObject({ uid: 10001 })
  expect((await fetchCloudFileInfo(1, 10)).code).toBe(0)

  await post('/user/logout', {}, token)
  await restarted.requestUserInfo()
  expect(restarted.uToken.value).toBe('')
  expect(restarted.userInfo.value).toBeUndefined()
  expect(localStorage.uToken).toBeUndefined()
  expect(localStorage.userInfo).toBe('')
  expect(document.cookie).not.toContain(token)
  expect(parts.clearCustomMaterials).toHaveBeenCalled()
})

test('a cloud call with an expired token answers whole and forgets the user', async () => {
  localStorage.uToken = 'old'
  localStorage.userInfo = '{"uid":1}'
  expect(await fetchCloudFileInfo(1, 10)).toMatchObject({ code: 20101 })
  expect(localStorage.uToken).toBeUndefined()
  expect(localStorage.userInfo).toBeUndefined()
})

test('only the account pages can sign a user in', async () => {
  const manager = new UserCenterManager(parts)
  const token = await signIn()
  const callback = vi.fn()
  const say = (origin: string, data: object) => window.dispatchEvent(new MessageEvent('message', { origin, data }))
  const result = { source: 'dranfold-passport', payload: { type: 'login', token } }

  manager.login(callback)
  const frame = document.querySelector('iframe')!
  expect(frame.src).toContain(cloud.url + '/pages/account/en-US/login?platform=lmr')
  say('https://stranger.example', result)
  expect(manager.uToken.value).toBe('')
  say(cloud.url, result)
  await vi.waitFor(() => expect(callback).toHaveBeenCalled())
  expect(manager.userInfo.value).toMatchObject({ userName: 'ada' })
  expect(document.querySelector('iframe')).toBeNull()
})

test('closing the sign-in declines it and gives the back key back', async () => {
  const manager = new UserCenterManager(parts)
  manager.updateUToken('')
  const onSignedIn = vi.fn()
  for (let i = 0; i < 2; i++) {
    const declined = new Promise<void>((resolve) => manager.login(onSignedIn, resolve))
    expect(runSystemBack()).toBe(true)
    expect(document.querySelector('iframe')).toBeNull()
    await declined
    expect(runSystemBack()).toBe(false)
    expect(onSignedIn).not.toHaveBeenCalled()
  }
})

test('an update is offered only to an older version, and without a cloud the answer comes at once', async () => {
  const bytes = Buffer.from('package')
  cloud.contents.offer('lmr-app', { version: '2.10.0', name: 'app', bytes, extra: { minMobileAppVersion: '3.0' } })
  expect(await checkResourceVersion('V2.9', 'lmr-app')).toMatchObject({
    latestVersion: '2.10.0',
    downloadUrl: [cloud.url + '/contents/lmr-app/app'],
    forceUpdate: false,
    subVersions: {},
  })
  expect(await checkResourceVersion('2.10', 'lmr-app')).toBeNull()
  await expect(checkResourceVersion('', 'lmr-app')).rejects.toBe("[lmr error] can't parse version ''")

  Object.assign(globalThis, { lathmereHost: {} })
  await expect(checkResourceVersion('1', 'lmr-app')).rejects.toMatchObject({ code: 'ERR_INVALID_URL' })
})
