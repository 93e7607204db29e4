/*
 * Drives the jobs without a host: requests are ready-made promises, and the host's events are
 * handed to `take` by hand. Together the tests cover the ways a job ends: by answer, by event, by
 * replacement and by loss of the host.
 */
import { expect, test } from 'vitest'
import { LongJobs } from './long-jobs'

/**
 * The answer true ends an `uploadLmr` job, but a G-code upload, a photo or a numbered job goes on
 * until its event.
 */
const started = () => Promise.resolve(true)

test('transfers report progress and end by the word of the host', async () => {
  const jobs = new LongJobs()
  const seen: number[] = []
  const note = (value: number) => void seen.push(value)

  const upload = jobs.start('uploadGcode', note, started)
  jobs.take('uploadGcode', '0.35')
  jobs.take('uploadGcode', '{"result":"ok"}')
  await expect(upload).resolves.toEqual({ result: 'ok' })

  const broken = jobs.start('uploadGcode', note, started)
  jobs.take('uploadGcode', -1)
  await expect(broken).rejects.toThrow('uploadGcode error')

  const photo = jobs.start('uploadLmrPhoto', note, started)
  jobs.take('uploadLmrPhoto', { code: -3 })
  await expect(photo).rejects.toThrow('Cancel')
  // The photo's -3 is reported as progress before the rejection; the -1 of the G-code upload is
  // not.
  expect(seen).toEqual([0.35, -3])
})

test('a replaced job and a download that never began are told so', async () => {
  const jobs = new LongJobs()
  // This request is never answered, so only the replacement can end the job.
  const first = jobs.start('uploadLmr', undefined, () => new Promise(() => undefined))
  const second = jobs.start('uploadLmr', undefined, started)
  await expect(first).rejects.toThrow('replaced')
  await expect(second).resolves.toBe(true)

  const one = jobs.startNumbered('1', undefined, started)
  const two = jobs.startNumbered('2', undefined, async () => false)
  const three = jobs.startNumbered('3', undefined, () => Promise.reject(new Error('time-out')))
  jobs.take('downloadFile', { taskId: '1', code: 1, path: '/p' })
  await expect(one).resolves.toBe('/p')
  await expect(two).rejects.toThrow('transfer error')
  await expect(three).rejects.toThrow('time-out')
})

test('a host that has ended ends what it was doing', async () => {
  const jobs = new LongJobs()
  const running = [jobs.start('uploadGcode', undefined, started), jobs.startNumbered('1', undefined, started)]
  jobs.take('hostLost', undefined)
  for (const job of running) await expect(job).rejects.toThrow('networkError')
})
