import { beforeEach } from 'vitest'
import { openPages } from './harness'

// Whoever looks for the cause of a failure sees what the user would have seen.
beforeEach(({ onTestFailed }) => {
  onTestFailed(async ({ task }) => {
    for (const [page, lines] of openPages) {
      const content = await page.ariaSnapshot({ timeout: 5000 }).catch(String)
      console.log([`"${task.name}" failed at ${page.url()}`, content, ...lines].join('\n'))
    }
  })
})
