import { startApp } from '../e2e/harness'
import { measure, medianTime } from './runner'

const app = await startApp({ machines: [] })
const { context, page, url } = app
try {
  await page.getByRole('button', { name: 'Agree and continue' }).tap()
  await page.waitForURL(/#\/main\/home/)
  await measure('from opening the address to the home screen', 'ms', 1500, () =>
    medianTime(async () => {
      const fresh = await context.newPage()
      await fresh.goto(url)
      await fresh.waitForURL(/#\/main\/home/)
      await fresh.locator('nav').waitFor()
      await fresh.close()
    }),
  )
} finally {
  await app.close()
}
