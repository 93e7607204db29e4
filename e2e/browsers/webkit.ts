import { spawn } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { Builder } from 'selenium-webdriver'
import { findWebKitDriver } from '../../scripts/lib/other-browsers.mjs'
import type { Remote } from './remote'

async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((done) => server.once('listening', done))
  const { port } = server.address() as AddressInfo
  await new Promise((done) => server.close(done))
  return port
}

async function answering(url: string) {
  for (let attempt = 0; attempt < 300; attempt++) {
    if (await fetch(`${url}/status`).catch(() => undefined)) return
    await wait(50)
  }
  throw new Error('The driver of WebKit does not answer')
}

/** WebKit's small browser. Its windows are at least 447 pixels wide. */
export async function openWebKit(): Promise<Remote> {
  const port = await findFreePort()
  // As root it starts only without its sandbox.
  const env = { ...process.env, LANG: 'en_US.UTF-8', WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }
  const server = spawn(findWebKitDriver()!, [`--port=${port}`], { stdio: 'ignore', env })
  const url = `http://127.0.0.1:${port}`
  try {
    await answering(url)
    const driver = await new Builder().usingServer(url).withCapabilities({ browserName: 'MiniBrowser' }).build()
    await driver.manage().window().setRect({ width: 447, height: 900 })
    return {
      open: (address) => driver.get(address),
      ask: (question, ...args) => driver.executeScript(question, ...args),
      tapAt: (x, y) => driver.actions().move({ x, y }).click().perform(),
      pressBack: () => driver.navigate().back(),
      close: async () => {
        await driver.quit()
        server.kill()
      },
    }
  } catch (error) {
    server.kill()
    throw error
  }
}
