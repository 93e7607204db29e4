import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { startHost } from './host'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '5290' },
    data: { type: 'string', default: join(homedir(), '.lathmere') },
    verbose: { type: 'boolean', default: false },
  },
})

const { version } = JSON.parse(readFileSync(resolve(import.meta.dirname, '../../package.json'), 'utf8'))

const host = await startHost({
  version,
  port: Number(values.port),
  dataFolder: resolve(values.data),
  pageFolder: resolve(import.meta.dirname, '../page'),
  shim: readFileSync(join(import.meta.dirname, 'shim.js'), 'utf8'),
  write: (line, level) => {
    if (values.verbose || level === 'error') console.error(line)
  },
})
console.log(host.url)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, async () => {
    await host.close()
    process.exit(0)
  })
