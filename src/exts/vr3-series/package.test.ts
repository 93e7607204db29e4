import { createReadStream } from 'node:fs'
import { join } from 'node:path'
import { extract } from 'tar-stream'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Job, Program } from '@lathmere/framework'
import { createTestApp } from '@/extension-framework/machine/test-app'
import { createTestPage, type TestPage } from '../test-page'
import { packJob } from './package'

let testPage: TestPage
beforeAll(async () => {
  testPage = await createTestPage()
})
afterAll(() => testPage.close())

async function unpack(archive: string) {
  const members: [name: string, text: string][] = []
  const tar = createReadStream(join(testPage.context.folders.root, archive)).pipe(extract())
  for await (const member of tar) {
    let text = ''
    for await (const part of member) text += part
    members.push([member.header.name, text])
  }
  return members
}

const program = (name: string): Program => ({ name, elements: [] })
const run = { programs: [program('gcode.txt')] }
const job = (more: Partial<Job>) =>
  ({
    folder: 'task/one/',
    mode: 'LASER_PLANE',
    frame: program('border.txt'),
    seconds: 61.6,
    elements: [{ params: { processingLightSource: 'red' }, items: [] }],
    ...more,
  }) as unknown as Job

test('a package holds the files of its own job, and nothing that another one has left', async () => {
  const { app } = createTestApp({ files: testPage.files })
  await testPage.files.write('task/one/gcode.txt', 'G1 X1')
  await testPage.files.write('task/one/border.txt', 'G1 X2')
  const picture = 'data:image/png;base64,AAAA'
  const [preview, border, motion, about, ...more] = await unpack(await packJob(app, job({ picture }), run))
  expect(preview[0]).toBe('preview.jpg')
  expect(border).toEqual(['border.gcode', 'G1 X2'])
  expect(motion).toEqual(['motion.gcode', 'G1 X1'])
  expect(more).toEqual([])
  expect(about[0]).toBe('description.json')
  expect(JSON.parse(about[1])).toEqual({
    mode: 'LASER_PLANE',
    light: 'red',
    axis: '',
    time: '62',
    create_time: expect.stringMatching(/^\d{4}\/\d\d\/\d\d \d\d:\d\d:\d\d$/),
  })

  const [first] = await unpack(await packJob(app, job({}), run))
  expect(first[0]).toBe('border.gcode')
  // Nobody has made its programs.
  await expect(packJob(app, job({ folder: 'task/two/' }), run)).rejects.toThrow()
  await expect(packJob(app, job({ frame: undefined }), run)).rejects.toThrow('needs its frame')
})
