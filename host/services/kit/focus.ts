import { isIPv4 } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { DEFAULT_DEVICE_HTTP_PORT } from '@/common/protocol'
import { openRequest, responseOf } from '../../net/outgoing'
import type { Kit } from './kit'

/** Heights between which the head may look for the surface, and its steps (mm). */
const LOWEST_HEAD = 8
const HIGHEST_HEAD = 158
const HEIGHT_STEP = 10
const HEAD_SPEED_MM_PER_MIN = 600
const HEIGHT_TOLERANCE = 0.1
const LOOK_AGAIN = 200
const LONGEST_MOVE = 60_000
const LONGEST_SETTING = 6000

interface Search {
  stop: AbortController
  done: Promise<void>
}

interface Call {
  query?: Record<string, string>
  body?: object
  signal?: AbortSignal
  limit?: number
}

/** Moves a machine's head until its camera sees the infrared spot; one search for a machine at a time. */
export class FocusSearches {
  private readonly running = new Map<string, Search>()

  constructor(private readonly kit: Pick<Kit, 'processes' | 'machineAddress'>) {}

  async run(ip: string): Promise<void> {
    if (!isIPv4(ip)) throw new Error('Not the address of a machine')
    while (this.running.has(ip)) await this.end(ip)
    const stop = new AbortController()
    const search = { stop, done: this.search(ip, stop.signal) }
    this.running.set(ip, search)
    try {
      await search.done
    } catch (error) {
      throw stop.signal.aborted ? stop.signal.reason : error
    } finally {
      this.running.delete(ip)
    }
  }

  /**
   * Ends the search on this machine, or all. The head still goes where it was sent last: whoever ends the search knows
   * whether it may be stopped, or is on its way home.
   */
  async end(ip?: string): Promise<void> {
    const ended = [...this.running].filter(([each]) => !ip || each === ip)
    await Promise.all(
      ended.map(async ([, { stop, done }]) => {
        stop.abort(new Error('cancelled'))
        await done.catch(() => undefined)
      }),
    )
  }

  private async search(ip: string, signal: AbortSignal): Promise<void> {
    const query = { filetype: '3', filename: 'global_ir.json' }
    const spots = String(await this.send(ip, 'GET', '/download/file', { query, signal }))
    const light = await this.fillLight(ip, signal)
    try {
      await this.setLights(ip, { exposure: 10, light: 0, led: 'off' })
      for (const height of heightsFrom(await this.height(ip, signal))) {
        if (height !== undefined) await this.move(ip, height, signal)
        const photo = await this.send(ip, 'GET', '/download/bin', { query: { binType: '1' }, signal })
        if (await this.kit.processes.run('measureSpot', { photo, spots })) return signal.throwIfAborted()
      }
      throw new Error('autoFocusFail')
    } finally {
      await this.setLights(ip, { exposure: 0, light, led: 'on' })
    }
  }

  private async move(ip: string, z: number, signal: AbortSignal): Promise<void> {
    const body = { z, stopFirst: 1, F: HEAD_SPEED_MM_PER_MIN }
    await this.send(ip, 'POST', '/laser-head/focus/control', { query: { action: 'goTo' }, body, signal })
    const started = Date.now()
    while (Math.abs((await this.height(ip, signal)) - z) > HEIGHT_TOLERANCE) {
      if (Date.now() - started > LONGEST_MOVE) throw new Error('autoFocusFail')
      await wait(LOOK_AGAIN, undefined, { signal })
    }
  }

  private async height(ip: string, signal: AbortSignal): Promise<number> {
    const reply = await this.send(ip, 'GET', '/laser-head/focus/parameter', { query: { action: 'coord' }, signal })
    return Number(dataOf(reply)?.value ?? 0)
  }

  private async fillLight(ip: string, signal: AbortSignal): Promise<unknown> {
    const body = { alias: 'config', type: 'user', kv: ['fillLightBrightness'] }
    return dataOf(await this.send(ip, 'GET', '/device/configs', { body, signal }))?.fillLightBrightness ?? 0
  }

  /** A light that does not answer is no reason to give up: the photo tells whether the spot is seen. */
  private async setLights(ip: string, { exposure, light, led }: { exposure: number; light: unknown; led: string }) {
    const set = (path: string, body: object) => this.send(ip, 'PUT', path, { body, limit: LONGEST_SETTING })
    await Promise.allSettled([
      set('/camera/exposure', { stream: 0, value: exposure }),
      set('/peripheral/param', { type: 'fill_light', param: { action: 'set_bri', idx: 0, value: light } }),
      set('/peripheral/param', { type: 'ir_led', param: { action: led, index: 0 } }),
    ])
  }

  private async send(ip: string, method: string, path: string, call: Call): Promise<Buffer> {
    const { query, body, signal, limit = LONGEST_MOVE } = call
    const url = new URL(`http://${ip}:${DEFAULT_DEVICE_HTTP_PORT}${path}`)
    url.search = String(new URLSearchParams(query))
    const text = body && JSON.stringify(body)
    const headers = text ? { 'content-type': 'application/json', 'content-length': Buffer.byteLength(text) } : {}
    const ends = AbortSignal.any([AbortSignal.timeout(limit), ...(signal ? [signal] : [])])
    const request = openRequest(url, { method, headers, signal: ends }, this.kit.machineAddress)
    const response = responseOf(request)
    request.end(text)
    const answer = await response
    const content = await buffer(answer)
    if (answer.statusCode !== 200) throw new Error(`The machine answered ${answer.statusCode}`)
    return content
  }
}

/** Data of a reply; a code but 0 is a refusal. */
function dataOf(reply: Buffer): Record<string, unknown> | undefined {
  const answer = JSON.parse(String(reply) || '{}')
  if (answer.code) throw new Error(`The machine refused: ${answer.code}`)
  return 'code' in answer ? answer.data : answer
}

/**
 * Where to look: here first, then ever higher. Only when nothing was seen up there the surface must lie lower, and the
 * head may go down without touching it.
 */
function* heightsFrom(start: number): Generator<number | undefined> {
  yield undefined
  for (let z = Math.max(start + HEIGHT_STEP, LOWEST_HEAD); z <= HIGHEST_HEAD; z += HEIGHT_STEP) yield z
  for (let z = Math.min(start - HEIGHT_STEP, HIGHEST_HEAD); z >= LOWEST_HEAD; z -= HEIGHT_STEP) yield z
}
