/*
 * Runs both call tables, `apiRequest` and `ApiTableClient` against real servers on the loopback
 * address: one plays the machine, the other serves the host's proxy route. A request travels
 * through the client's adapter to the host server, which passes it on to the machine, and query
 * members of the request steer the machine's answer. Ports are known only after `beforeAll`, so
 * tables are built inside the tests.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { ProtocolEntry } from '@/common/protocol'
import type { HostContext } from '../../../host/bridge/service'
import { proxyRoute } from '../../../host/server/proxy-route'
import { apiParser } from './api-parser-older'
import { apiParserNext } from './api-parser'
import { apiRequest, request } from './api-request'
import { ApiTableClient } from './api-table-client'

/**
 * Vitest lifts `vi.mock` above the imports, so the object its factory uses must be lifted as well.
 * The address is read at each call, which lets `beforeAll` fill it in later.
 */
const server = vi.hoisted(() => ({ address: '' }))
vi.mock('../files/file-server', () => ({ fileServerAddress: () => server.address }))

/** The machine answers the JSON text under "says", or tells what it was asked. */
const machine = createServer(async (request, response) => {
  const body = await text(request)
  const query = new URL(request.url!, 'http://machine').searchParams
  // The response is never ended, so only a timeout, a cancel or a closed connection finishes the
  // request.
  if (query.has('silent')) return
  response.statusCode = Number(query.get('status') ?? 200)
  response.end(query.get('says') ?? JSON.stringify({ asked: `${request.method} ${request.url}`, body }))
})
/**
 * The context gives back host and port unchanged, so a request reaches the very port it names.
 */
const proxy = proxyRoute({ machineAddress: (host: string, port: number) => ({ host, port }) } as HostContext)
const host = createServer((request, response) => void proxy(request, response))
let port = 0

async function listen(server: Server) {
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return (server.address() as AddressInfo).port
}

beforeAll(async () => {
  port = await listen(machine)
  server.address = `http://127.0.0.1:${await listen(host)}`
})
// Machines drop idle connections whenever they like.
afterEach(() => machine.closeAllConnections())
afterAll(() => {
  // `close` waits for open connections, and those of silent requests would hold it up, so they are
  // cut.
  for (const each of [machine, host]) each.close().closeAllConnections()
})

const table = (...rows: Omit<ProtocolEntry, 'port'>[]) => rows.map((row) => ({ port, ...row }) as ProtocolEntry)
/**
 * Turns either ending into a plain object, so a test that expects a rejection fails visibly when
 * the promise resolves instead.
 */
const outcome = (promise: Promise<unknown>) =>
  promise.then(
    (value) => ({ value }),
    (reason) => ({ reason }),
  )

test('commands reach the machine letter by letter', async () => {
  const apis = apiParserNext(
    table(
      { name: 'command', url: '/cmd', params: { cmd: 'M108 \n', a: '+&=#%:,$' } },
      { name: 'ownQuery', url: '/cmd?x=1', paramsSerializer: ({ text }) => `raw(${text})` },
      { name: 'bodyOfGet', url: '/get', data: { type: 'gap' } },
    ),
    '127.0.0.1',
  )
  // The call's url is appended to the row's and its params follow the row's. The blank arrives as
  // %20 and the line feed as %0A.
  expect(await apis.command({ url: '/more', params: { b: 2 } })).toEqual({
    asked: 'GET /cmd/more?cmd=M108%20%0A&a=%2B%26%3D%23%25%3A%2C%24&b=2',
    body: '',
  })
  // The url has a query already, so the serializer's text is joined to it with "&".
  expect(await apis.ownQuery({ params: { text: 'a b' } })).toMatchObject({ asked: 'GET /cmd?x=1&raw(a%20b)' })
  // The body survives a GET, with the row's `type` and the call's `param` merged into one object.
  expect(await apis.bodyOfGet({ data: { param: ['state'] } })).toEqual({
    asked: 'GET /get',
    body: '{"type":"gap","param":["state"]}',
  })
})

test('answers are unwrapped', async () => {
  // Wrapping the result in an array shows whether the transform ran: 5 becomes [5], while the
  // whole machine information stays bare.
  const base = { baseURL: `http://127.0.0.1:${port}`, transformResult: (result: unknown) => [result] }
  const ask = (says: string, url = '/x', asValue = false) =>
    outcome(apiRequest({ ...base, url, params: { says } }, {}, asValue))
  expect(await ask('{"code":0,"data":5}')).toEqual({ value: [5] })
  expect(await ask('ok:IDLE')).toEqual({ value: ['ok:IDLE'] })
  // Asking for errors as values covers failed transport only; a code other than 0 still rejects.
  expect(await ask('{"code":1,"data":5}', '/x', true)).toEqual({ reason: { code: 1, data: 5 } })
  expect(await ask('{"code":1}', '/device/machineInfo')).toEqual({ value: { code: 1 } })
  expect(await outcome(request({ ...base, url: '/x', params: { says: '{"data":1}' } }))).toEqual({
    reason: { data: 1 },
  })

  const client = new ApiTableClient()
  const { get, post } = client.apis({ get: `http://127.0.0.1:${port}/a`, post: `http://127.0.0.1:${port}/b POST` })
  expect(await get({ params: { says: '{"code":0,"data":1}' } })).toBe(1)
  // The machine's echo has no code, so the client rejects with it, and the reason shows what was
  // sent.
  expect(await outcome(post({ a: 1 }))).toEqual({ reason: { asked: 'POST /b', body: '{"a":1}' } })
  // Code 0 is not enough for this client: the status must be 200 as well.
  const refused = { status: 401, says: '{"code":0}' }
  expect(await outcome(get({ params: refused }))).toEqual({ reason: { code: 0 } })
})

test('a silent machine, a missing one and no address end in errors that tell them apart', async () => {
  // The first request outlasts its 50 ms; the second replaces the machine's port with 1, where no
  // server of this test listens.
  const [silent, missing] = apis({ url: '/x', params: { silent: 1 }, timeout: 50 }, { url: '/x', port: 1 })
  expect(await outcome(silent())).toMatchObject({ reason: { code: 'ECONNABORTED' } })
  expect(await missing({}, true)).toMatchObject({ code: 'ERR_NETWORK' })
  // Without a base address the target is just "/v1/cloud", which the adapter refuses before
  // sending anything.
  expect(await outcome(apiRequest({ url: '/v1/cloud' }))).toMatchObject({ reason: { code: 'ERR_INVALID_URL' } })
  // An Axios error writes its request config into its JSON, so this proves that the adapter
  // removed the token, in whatever case the header was written.
  expect(JSON.stringify(await missing({ headers: { utoken: 'secret' } }, true))).not.toContain('secret')

  function apis(...rows: Partial<ProtocolEntry>[]) {
    // The names "0" and "1" are integer-like keys, which `Object.values` returns in ascending
    // order, so the calls come back in the order of the rows.
    const named = rows.map((row, index) => ({ port, ...row, name: String(index) }))
    return Object.values(apiParserNext(named, '127.0.0.1'))
  }
})

test('a list asks everything at once and keeps the answers of those that did answer', async () => {
  const says = (text: string) => ({ params: { says: text } })
  const run = async (command: unknown) => `ran ${command}`
  const apis = apiParserNext(
    table(
      { name: 'parts', url: '/x', list: [says('{"code":0,"data":1}'), { params: { status: 500 } }, says('2')] },
      { name: 'refused', url: '/x', list: [says('1'), says('{"code":7}')] },
      { name: 'commands', cmd: 'M1', list: [{}, {}], transformResult: (results) => results.join() },
      { name: 'empty', url: '/x', list: [], params: { says: '3' } },
    ),
    '127.0.0.1',
    run,
  )
  // The failed element's error stands at its own place between the two answers.
  expect(await apis.parts()).toEqual([1, expect.objectContaining({ code: 'ERR_BAD_RESPONSE' }), 2])
  // An explicit false overrides the default for lists, and one failure then rejects the whole
  // call.
  expect(await outcome(apis.parts({}, false))).toHaveProperty('reason')
  expect(await outcome(apis.refused())).toEqual({ reason: { code: 7 } })
  // Both elements run the row's command, and the row's transform joins the two results.
  expect(await apis.commands()).toBe('ran M1,ran M1')
  expect(await apis.empty()).toBe(3)
  // The description leaves out the name, the list and the port, which is already part of the base
  // address.
  expect(await apis.empty({ method: 'info' })).toEqual({
    baseUrl: `http://127.0.0.1:${port}`,
    url: '/x',
    params: { says: '3' },
  })
})

test('the older table takes the command as text, never rejects and can be cancelled', async () => {
  const apis = apiParser(
    table(
      { name: 'light', url: '/cmd', params: { cmd: 'M13' } },
      { name: 'any', url: '/cmd', params: { cmd: '' }, transformResponse: (text) => JSON.parse(text).asked },
      { name: 'post', url: '/set', type: 'POST' },
      { name: 'silent', url: '/x', params: { silent: 1 } },
      { name: 'failed', url: '/x', params: { status: 500 } },
    ),
    '127.0.0.1',
  )
  expect(await apis.light('S255')).toMatchObject({ asked: 'GET /cmd?cmd=M13%20S255' })
  expect(await apis.any('S255')).toBe('GET /cmd?cmd=S255')
  // Without a `data` member the whole argument becomes the body of a POST, so `params` shows up
  // both there and in the query.
  expect(await apis.post({ params: { a: 1 }, level: 3 })).toMatchObject({
    asked: 'POST /set?a=1',
    body: '{"params":{"a":1},"level":3}',
  })
  expect(await apis.failed()).toBeInstanceOf(Error)
  // Not awaited yet: the call registers its handle before it first waits, so the cancel below
  // finds it.
  const silent = apis.silent()
  expect(await apis.cancel('silent')).toBe('')
  expect((await silent).cause).toMatchObject({ code: 'ERR_CANCELED' })
})
