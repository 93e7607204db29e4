/*
 * Runs `FocusSearches` against a small HTTP server that plays the machine. The server and the
 * tests share one `machine` object: a move changes its height, and the next photo is drawn from
 * the distance between head and surface. `place` has to reset that object before a scene, since
 * heights, lights and moves outlast a search.
 */
import { createServer } from 'node:http'
import { json } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BedCamera } from '../../../machines/cameras/bed-camera'
import { measureSpot } from '../../kit/cameras/light-spot'
import type { KitProcesses } from '../../kit/processes'
import { createTestContext } from '../test-context'
import { FocusSearches } from './focus'

const { context, block, remove } = createTestContext()
const ip = `${block}.2`
/**
 * Ignores the name of the job and measures within the test's own process.
 */
const processes = { run: (_: string, request: any) => measureSpot(request) } as unknown as KitProcesses
const searches = new FocusSearches({ processes, machineAddress: context.machineAddress })

/** A head that sees the spot from 15 mm above the right height to 15 mm below it. */
const camera = new BedCamera({ photo: { width: 640, height: 480 }, view: { x: 0, y: 0, width: 220, height: 220 } })
const machine = { z: 0, surface: 0, isStuck: false, light: 90, moves: [] as unknown[] }
const server = createServer(async (request, response) => {
  const { pathname } = new URL(request.url!, 'http://machine')
  // A request without a body is not parsed, because reading JSON from nothing would fail.
  const body: any = Number(request.headers['content-length']) ? await json(request) : {}
  const way = machine.surface - machine.z
  if (pathname === '/download/file') return response.end(JSON.stringify(camera.spots(-15, 15)))
  // With the surface at 52 and the head at 40 the way is 12, so the spot is drawn; at 30 it is 22
  // and the photo has none.
  if (pathname === '/download/bin') return response.end(await camera.spotPhoto(Math.abs(way) <= 15 ? way : undefined))
  if (pathname === '/laser-head/focus/control') {
    machine.moves.push(body.z)
    // A stuck machine records the order but stays where it is, which keeps the search waiting for
    // the height.
    if (!machine.isStuck) machine.z = body.z
  }
  if (body.type === 'fill_light') machine.light = body.param.value
  // One reply serves both questions, the height and the brightness; each caller picks its own
  // field.
  response.end(JSON.stringify({ code: 0, data: { value: machine.z, fillLightBrightness: machine.light } }))
})
beforeAll(() => new Promise<void>((resolve) => server.listen(8080, ip, resolve)))
afterAll(() => {
  server.close()
  remove()
})

const place = (z: number, surface: number, isStuck = false) =>
  Object.assign(machine, { z, surface, isStuck, light: 90, moves: [] })

// The third row starts 33 mm too high: 148 and 158 bring nothing, 128 is still 23 mm off, and 118
// sees the spot at 13 mm.
test.each([
  { from: 20, surface: 25, moves: [] },
  { from: 20, surface: 52, moves: [30, 40] },
  { from: 138, surface: 105, moves: [148, 158, 128, 118] },
])('from $from the surface at $surface is found', async ({ from, surface, moves }) => {
  place(from, surface)
  await searches.run(ip)
  expect(machine).toMatchObject({ moves, light: 90 })
})

test('a search without a spot fails; one that is ended moves the head no more, and a newer one takes its place', async () => {
  // No height up to 158 comes within 15 mm of 400, so the search tries 150, then 130 down to 10,
  // and gives up.
  place(140, 400)
  await expect(searches.run(ip)).rejects.toThrow('autoFocusFail')

  place(20, 60, true)
  // The expectation is attached before the search is ended, so that the rejection finds a handler.
  const ended = expect(searches.run(ip)).rejects.toThrow('cancelled')
  await expect.poll(() => machine.moves).toEqual([30])
  // Waits until the search has put its lights back, which the brightness of 90 below relies on.
  await searches.end(ip)
  await ended
  expect(machine).toMatchObject({ moves: [30], light: 90 })

  const older = expect(searches.run(ip)).rejects.toThrow('cancelled')
  await expect.poll(() => machine.moves).toHaveLength(2)
  // Freed only after the older search has sent its order, so the head still stands at 20. The
  // newer search then goes to 30, 40 and 50, where the surface at 60 is 10 mm away.
  machine.isStuck = false
  await searches.run(ip)
  await older
  expect(machine.z).toBe(50)
  await expect(searches.run('example.org/?')).rejects.toThrow('Not the address')
})
