import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { drawBed } from '../cameras/pieces'
import { LOADS, TAGS } from '../hw/bed'
import { startCloud } from './cloud'
import { photoFile } from './photos'
import { Records } from './records'

it('finds on a stitched photo where each tag has what one of them is marked with', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lathmere-fill-'))
  const cloud = await startCloud({ folder })
  async function call(method: string, path: string, body?: object, token = '') {
    const headers = { 'Content-Type': 'application/json', uToken: token }
    const reply = await fetch(cloud.url + path, { method, headers, body: body && JSON.stringify(body) })
    return (await reply.json()) as any
  }
  try {
    const box = { left: 1100, top: 200, right: 5000, bottom: 2200 }
    const width = box.right - box.left
    const height = box.bottom - box.top
    const seen = drawBed(new Uint8Array(width * height), box, LOADS.tags.pieces)
    await sharp(seen, { raw: { width, height, channels: 1 } })
      .negate()
      .png()
      .toFile(photoFile(new Records(folder), 'lmr-storage/full.png'))

    const { token } = (await call('POST', '/pages/account/session', { email: 'a@b.c', password: 'tags' })).data
    const path = '/smart-fill/v1/task/sf/hw2'
    const [[x, y], ...others] = TAGS
    const request = {
      scene: 'get_points',
      match_thresh: 0.7,
      image_url: `${cloud.url}/photos/lmr-storage/full.png`,
      refer_local_physical_pos: [110, 20],
      refer_local_pix: [[10 * (x + 8 - 110), 10 * (y + 3 - 20)]],
      full_box: [10 * (x - 30 - 110), 10 * (y - 18 - 20), 10 * (x + 30 - 110), 10 * (y + 18 - 20)],
    }
    const run = async (body: object) => {
      const { task_id } = (await call('POST', `${path}/commit`, body, token)).data
      const look = async () => (await call('GET', `${path}/${task_id}`, undefined, token)).data
      await expect.poll(async () => (await look()).status, { timeout: 30_000 }).not.toBe('generating')
      return look()
    }
    const { points } = (await run(request)).result
    expect(points).toHaveLength(others.length)
    for (const [tagX, tagY, turn] of others) {
      const sin = Math.sin((turn * Math.PI) / 180)
      const cos = Math.cos((turn * Math.PI) / 180)
      const place = { x: tagX + 8 * cos - 3 * sin, y: tagY + 8 * sin + 3 * cos }
      const near = points.filter((p: any) => Math.hypot(p.point_x - place.x, p.point_y - place.y) < 1)
      expect(near).toHaveLength(1)
      expect(Math.abs(((near[0].angle - turn + 540) % 360) - 180)).toBeLessThan(3)
    }

    const elsewhere = await run({ ...request, image_url: 'http://127.0.0.1:1/photos/full.png' })
    expect(elsewhere).toMatchObject({ status: 'failed', error_code: 'There is no such photo' })
    const { task_id } = (await call('POST', path, request, token)).data
    expect((await call('POST', `${path}/cancel`, { task_id }, token)).code).toBe(0)
    expect((await call('GET', `${path}/${task_id}`, undefined, token)).code).toBe(404)
  } finally {
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  }
})
