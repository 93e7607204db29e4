import { expect, onTestFinished, test, vi } from 'vitest'
import { whileAwake } from './while-awake'

test('the computer is kept awake until a task has ended, also after its page was out of sight', async () => {
  const page = Object.assign(new EventTarget(), { hidden: false })
  const release = vi.fn()
  const request = vi.fn(async () => ({ release }))
  vi.stubGlobal('WakeLock', class {})
  vi.stubGlobal('document', page)
  vi.stubGlobal('navigator', { wakeLock: { request } })
  onTestFinished(() => void vi.unstubAllGlobals())
  const show = (isShown: boolean) => {
    page.hidden = !isShown
    page.dispatchEvent(new Event('visibilitychange'))
  }

  let pullCable!: () => void
  const sending = new Promise<void>((_, reject) => {
    pullCable = () => reject(new Error('the cable was pulled'))
  })
  const awake = whileAwake(sending)
  show(false)
  expect(request).toHaveBeenCalledTimes(1)
  show(true)
  expect(request).toHaveBeenCalledTimes(2)
  expect(release).not.toHaveBeenCalled()
  pullCable()
  await expect(awake).rejects.toThrow('pulled')
  show(true)
  expect(request).toHaveBeenCalledTimes(2)
  expect(release).toHaveBeenCalledOnce()
})
