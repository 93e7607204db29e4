import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { uploadPieces } from './upload'

test('what is cancelled on a network that stands still does not arrive later', async () => {
  const job = 'G0 X1\n'.repeat(80_000)
  const server = createServer({ pauseOnConnect: true }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const connected = once(server, 'connection')
  const over = new AbortController()
  const onProgress = vi.fn()
  const sending = uploadPieces(`http://127.0.0.1:${port}`, [job], {
    machineAddress: (host, port) => ({ host, port }),
    signal: over.signal,
    onProgress,
  })
  await vi.waitFor(() => expect(onProgress).toHaveBeenLastCalledWith(1))
  const [machine] = await connected
  over.abort()
  await expect(sending).rejects.toThrow()
  const arrived = await buffer(machine).catch(() => '')
  expect(arrived.length).toBeLessThan(job.length)
  server.close()
})
