import { openModule } from '../e2e/canvas-page'
import { loadLato } from '../e2e/lato'
import { measure } from './runner'

const TEXT = 'The quick brown fox jumps over the lazy dog. '.repeat(5).slice(0, 200)

const texts = await openModule<typeof import('../e2e/pages/texts')>('pages/texts.ts')
try {
  await texts.call('useFont', await loadLato())
  await texts.call('type', TEXT, 1)
  await measure('write in a curved text of 200 characters, each key', 'ms', 16, async () =>
    Math.max(...(await texts.call('type', TEXT, 20))),
  )
} finally {
  await texts.close()
}
