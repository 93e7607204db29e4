import { readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { startHost } from './host'
import { openInBrowser } from './net/open-browser'
import { developPage } from './server/develop'

const readOptions = () =>
  parseArgs({
    allowPositionals: true,
    options: {
      /** 0 takes a free one. */
      port: { type: 'string', default: '5290' },
      data: { type: 'string', default: join(homedir(), '.lathmere', 'data') },
      /** The project's folder: serves the page from its sources. */
      develop: { type: 'string' },
      /** A simulated cloud, and perhaps machines, run at this run's addresses. */
      simulation: { type: 'boolean', default: false },
      open: { type: 'boolean', default: false },
      verbose: { type: 'boolean', default: false },
    },
  })

function isFile(path: string) {
  const found = statSync(path, { throwIfNoEntry: false })?.isFile()
  if (!found) console.error(`There is no file ${path}`)
  return found
}

const besideProgram = (path: string) => resolve(import.meta.dirname, path)

try {
  const { values, positionals } = readOptions()
  const { develop } = values
  const host = await startHost({
    port: Number(values.port),
    dataFolder: resolve(values.data),
    pageFolder: develop ? join(develop, 'public') : besideProgram('../page'),
    packagesFolder: besideProgram('../exts'),
    shim: readFileSync(besideProgram('shim.js'), 'utf8'),
    hasSimulation: values.simulation,
    openFiles: positionals.map((path) => resolve(path)).filter(isFile),
    develop: develop ? (server) => developPage(develop, server) : undefined,
    write: (line, level) => {
      if (values.verbose || level === 'error') console.error(line)
    },
  })
  console.log(host.url)
  if (values.open) void openInBrowser(host.url)

  // One request that went wrong must not end a running job.
  process.on('unhandledRejection', (reason) => console.error('Lathmere host:', reason))

  let isClosing = false
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.on(signal, async () => {
      if (isClosing) return
      isClosing = true
      await host.close()
      process.exit(0)
    })
} catch (error) {
  const { syscall, message } = error as NodeJS.ErrnoException
  console.error(
    syscall === 'listen'
      ? 'The port is taken or reserved. Take another: npm start -- --port 5300'
      : `Lathmere could not start: ${message}`,
  )
  process.exit(1)
}
