import { startApp } from '../e2e/harness'
import type { Page } from 'playwright-core'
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
  // Only one page works at a time.
  await page.close()
  await measure('from opening the address to the home screen', 'ms', 1500, () =>
    medianTime(async () => {
      const fresh = await context.newPage()
      await openHome(fresh)
      await fresh.close()
    }),
  )
  await measure('loaded up to the home screen by a new browser', 'MB', 4, async () => {
    const fresh = await context.newPage()
    const network = await context.newCDPSession(fresh)
    await network.send('Network.enable')
    await network.send('Network.setCacheDisabled', { cacheDisabled: true })
    let bytes = 0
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
