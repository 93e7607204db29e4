/*
 * Starts KitProcesses with tiny programs in place of the real kit and checks what becomes of tasks
 * and processes when one dies, hangs or can't work at all. Each program notes its pid in a shared
 * file, which openKit empties, so that a test counts only the starts of its own kit.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { sleep } from '@/common/timing'
import { KitProcesses } from './processes'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-kit-'))
const started = join(folder, 'started')
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** A kit whose only task has a text for an argument. Each of its processes writes down that it was started. */
function openKit(name: string, work: string) {
  const program = join(folder, `${name}.cjs`)
  const note = `require('node:fs').appendFileSync(${JSON.stringify(started)}, process.pid + ' ')`
  // Both files have to be written before the kit is made: its constructor starts a process at once
  // if the program exists.
  writeFileSync(started, '')
  writeFileSync(program, `${note}\n${work}`)
  const kit = new KitProcesses(program)
  return { kit, run: (text: string) => kit.run('estimateTime', text) }
}

/**
 * Without the filter an empty file would count as one pid, 0.
 */
const startedPids = () => readFileSync(started, 'utf8').trim().split(' ').filter(Boolean).map(Number)

function isRunning(pid: number) {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('a process that dies takes only its own task with it, and none is left when the kit closes', async () => {
  const { kit, run } = openKit(
    'mortal',
    `process.on('message', ({ args: [text] }) => {
      if (text === 'die') process.kill(process.pid, 'SIGKILL')
      if (text !== 'hang') process.send({ result: text })
    })`,
  )
  // Both expectations are attached before the first await, so that neither rejection goes
  // unhandled.
  const hanging = expect(run('hang')).rejects.toThrow('closed')
  const dying = expect(run('die')).rejects.toThrow("The kit's process ended")
  expect(await run('work')).toBe('work')
  await dying
  expect(await run('go on')).toBe('go on')
  await kit.close()
  await hanging
  await expect(run('late')).rejects.toThrow('closed')
  expect(startedPids().filter(isRunning)).toEqual([])
})

test('a broken kit is started once for each task, not without end', async () => {
  const { kit, run } = openKit('broken', 'process.exit(3)')
  await vi.waitFor(() => expect(startedPids()).toHaveLength(1), 20_000)
  await expect(run('work')).rejects.toThrow("The kit's process ended (3)")
  // A spare process dies without having worked, and none follows it; endless starts would change
  // the count within the 500 ms at each try.
  const untilRested = async () => {
    const { length } = startedPids()
    await sleep(500)
    expect(startedPids()).toHaveLength(length)
  }
  await vi.waitFor(untilRested, 20_000)
  await kit.close()
})
