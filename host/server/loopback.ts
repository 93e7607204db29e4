import { createServer, type Server } from 'node:http'

const DEBUG_PORT = 9527
/** Port at which a page behind the debug bridge looks for files. */
export const DEBUG_FILE_PORT = 12332

interface Block {
  /** 127.a.b.1, or 127.0.0.1 where the system knows no other. */
  address: string
  /**
   * Bound to the fixed port of the debug bridge, unless the system has reserved that: while it lives, nobody else takes
   * the block.
   */
  debugServer: Server
}

/**
 * The numbers of blocks for hosts without a fixed port, from 127.235.0 to 127.254.255. Tests of modules take lower
 * ones.
 */
const FREE = { first: 235 << 8, count: 20 << 8 }

/** With a fixed port the addresses stay the same from start to start, so the page keeps what it stored. */
function blockOf(port: number) {
  const number = port || FREE.first + Math.floor(Math.random() * FREE.count)
  return `127.${(number >> 8) & 255}.${number & 255}.1`
}

/** Gives this run a block of loopback addresses of its own. */
export async function claimBlock(port: number): Promise<Block> {
  for (let attempt = 0; ; attempt++) {
    const address = blockOf(port)
    const debugServer = createServer((_, response) => response.writeHead(404).end())
    try {
      await listen(debugServer, DEBUG_PORT, address)
      return { address, debugServer }
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'EADDRNOTAVAIL') return claimOnlyAddress()
      // Windows reserves ports for itself, others after each start.
      if (code === 'EACCES') return { address, debugServer }
      if (code !== 'EADDRINUSE' || port || attempt > 20) throw error
    }
  }
}

/** Without a block only one run at a time can have the debug bridge; the others do without. */
async function claimOnlyAddress(): Promise<Block> {
  const debugServer = createServer((_, response) => response.writeHead(404).end())
  await listen(debugServer, DEBUG_PORT, '127.0.0.1').catch(() => undefined)
  return { address: '127.0.0.1', debugServer }
}

export function listen(server: Server, port: number, address: string) {
  return new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, address, () => {
      server.off('error', reject)
      resolve()
    })
  })
}
