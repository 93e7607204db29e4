/*
 * Measures how long the app takes to its home screen and how many megabytes a browser without a
 * cache loads for it. The terms are accepted once at first, and the later pages share that browser
 * context.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { startApp } from '../e2e/harness'
import { measure, medianTime } from './runner'

const app = await startApp({ machines: [] })
const { context, page, url } = app

async function openHome(fresh: Page) {
  await fresh.goto(url)
  await fresh.waitForURL(/#\/main\/home/)
  await fresh.locator('nav').waitFor()
}

try {
  await page.getByRole('button', { name: 'Agree and continue' }).tap()
  await page.waitForURL(/#\/main\/home/)
  let last = page
  /** Only one page works at a time, and the host keeps the next one waiting until it has let go of the last. */
  const closePage = async () => {
    await last.close()
    await wait(1000)
  }
  const openPage = async () => {
    // Remembered before it loads, so that the next `closePage` closes this page.
    last = await context.newPage()
    await openHome(last)
  }
  // `closePage` is the preparation of each run, so its second of waiting isn't timed.
  await measure('from opening the address to the home screen', 'ms', 1500, () => medianTime(openPage, 5, 2, closePage))
  await closePage()
  await measure('loaded up to the home screen by a new browser', 'MB', 4, async () => {
    const fresh = await context.newPage()
    const network = await context.newCDPSession(fresh)
    await network.send('Network.enable')
    await network.send('Network.setCacheDisabled', { cacheDisabled: true })
    let bytes = 0
    // Listens before the page is opened, so no request is missed. The lengths are bytes as
    // transferred, still compressed where the host compresses.
    network.on('Network.loadingFinished', ({ encodedDataLength }) => {
      bytes += encodedDataLength
    })
    await openHome(fresh)
    await fresh.close()
    return bytes / 1e6
  })
} finally {
  await app.close()
}
