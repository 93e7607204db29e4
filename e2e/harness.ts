import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import {
  chromium,
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  type Locator,
  type Page,
} from 'playwright-core'
import { simulatedCloud } from '@/common/simulation'
import type { DiscoveredDevice } from '@/device/types'
import { findChromium } from '../scripts/lib/chromium.mjs'
import { browserOptions } from '../scripts/lib/one-loopback.mjs'
import { watchCutTexts } from './cut-texts'
import { giveHand } from './hand'

const dist = resolve(process.env.LATHMERE_DIST ?? 'dist')
const oneLoopback = pathToFileURL(resolve('scripts/lib/one-loopback.mjs')).href

const NARROW = { width: 360, height: 720 }

/** Screen sizes of the two looks. */
const SCREENS = {
  phone: { viewport: process.env.CUT_TEXTS ? NARROW : { width: 390, height: 844 }, deviceScaleFactor: 2 },
  pad: { viewport: { width: 1133, height: 744 }, deviceScaleFactor: 1 },
}

/** Lets the whole page be drawn by a graphics card, which is played by the processor. */
const WITH_GRAPHICS_CARD = ['--use-gl=angle', '--use-angle=swiftshader', '--ignore-gpu-blocklist']

/**
 * Nothing slides for long: the driver touches where a thing has stood a moment ago, and on a busy computer that is
 * beside it.
 */
const TOUCHED = { hasTouch: true, reducedMotion: 'reduce' } as const

/**
 * A browser for one test file. Only WebGL is drawn by a graphics card here, as all else is quicker without one. Pauses
 * are measured with one, as the canvas is otherwise read back for each picture of the page.
 */
export async function openBrowser(
  options: BrowserContextOptions,
  { hasGraphicsCard = false } = {},
): Promise<BrowserContext> {
  const args = ['--no-sandbox', '--touch-events=enabled', '--enable-unsafe-swiftshader', ...browserOptions()]
  if (hasGraphicsCard) args.push(...WITH_GRAPHICS_CARD)
  const browser = await chromium.launch({ executablePath: findChromium(), args })
  const context = await browser.newContext({ ...options, ...TOUCHED })
  context.on('page', giveHand)
  await context.addInitScript(() => {
    // In software each pixel pays for every picture that may lie in it, so this graphics card takes few at once.
    const { getParameter, MAX_TEXTURE_IMAGE_UNITS } = WebGL2RenderingContext.prototype
    WebGL2RenderingContext.prototype.getParameter = function (name) {
      return name === MAX_TEXTURE_IMAGE_UNITS ? 2 : getParameter.call(this, name)
    }
  })
  return context
}

export interface Machine {
  name: string
  address: string
  /** The machine's own page, with its bed and its buttons. */
  panel: string
}

/** What people do at the machine itself. */
export const pressAt = async ({ panel }: Machine, action: object) =>
  (await fetch(new URL('control', panel), { method: 'POST', body: JSON.stringify(action) })).json()

export const stateOf = async ({ panel }: Machine) => (await fetch(new URL('state', panel))).json()

export interface AppOptions {
  screen?: keyof typeof SCREENS
  /** Names of simulated machines to start, for example ["TK2"]; with them, or with an empty list, comes a cloud. */
  machines?: string[]
  /** Seconds of the machines in one real second. */
  speed?: number
  /** Someone who has never seen the editor is led through it. */
  isNewcomer?: boolean
  /** Address of a cloud of the test's own. */
  cloud?: string
  /** Continues with the data of an earlier run, which is then kept. */
  dataFolder?: string
  /** The host's port. With the same one a later host has the same address. */
  port?: number
  /** Draws the page as on a device with a graphics card, for measures. */
  hasGraphicsCard?: boolean
}

/** A running host with its own data folder and addresses, its machines, and a browser with one page. */
export interface App {
  url: string
  dataFolder: string
  machines: Machine[]
  browser: Browser
  context: BrowserContext
  page: Page
  /** What went wrong in the page so far; a test that expects an error empties the list. */
  errors: string[]
  /** Ends the host at once, whatever it is doing. */
  killHost(): Promise<void>
  close(): Promise<void>
}

/** The pages that are open, with the last lines of their consoles: a test that fails tells what they show. */
export const openPages = new Map<Page, string[]>()
const KEPT_LINES = 30

function followConsole(page: Page) {
  const lines: string[] = []
  openPages.set(page, lines)
  page.on('console', (message) => {
    lines.push(`${new Date().toISOString().slice(11, 23)} ${message.text().slice(0, 300)}`)
    if (lines.length > KEPT_LINES) lines.shift()
  })
  page.on('close', () => openPages.delete(page))
}

export async function startApp(options: AppOptions = {}): Promise<App> {
  const closing: (() => Promise<unknown>)[] = []
  const close = async () => {
    for (const step of closing.splice(0).reverse()) await step()
  }
  try {
    const { url, dataFolder, stop, kill } = await startHostProgram(options)
    closing.push(stop)
    const machines = options.machines ? await startMachines(url, options, closing) : []

    const context = await openBrowser({ ...SCREENS[options.screen ?? 'phone'], locale: 'en-US' }, options)
    const browser = context.browser()!
    closing.push(() => browser.close())
    if (!options.isNewcomer)
      await context.addInitScript(() => {
        // The pages in frames have nothing to do with it, and some may not store anything.
        if (self === top) localStorage.setItem('new-guide-record', 'edit-guide-complete')
      })
    await context.addInitScript(() => {
      globalThis.putOnPage = (data, options) =>
        dCanvasManager.pages.requireCanvas().emit('MESSAGE_TO_MAIN', {
          eventName: 'IMPORT_DISPLAY_JSON',
          data: { data, options },
        })
    })
    await watchCutTexts(context)
    const page = await context.newPage()
    followConsole(page)
    const errors: string[] = []
    page.on('pageerror', (error) => errors.push(error.stack ?? error.message))
    await page.goto(url)
    await untilStarted(page)
    return { url, dataFolder, machines, browser, context, page, errors, killHost: kill, close }
  } catch (error) {
    await close()
    throw error
  }
}

/** The first screen is there, and with it every service. */
export const untilStarted = (page: Page) =>
  page.waitForFunction(() => '__vue_app__' in document.querySelector('#app')!, undefined, { timeout: 60_000 })

/** Opens the application in another browser, whose user knows it, and takes it over from the page that works. */
export async function openElsewhere({ browser, page, url }: App): Promise<Page> {
  const context = await browser.newContext({ viewport: page.viewportSize(), ...TOUCHED, locale: 'en-US' })
  context.on('page', giveHand)
  await context.addInitScript(() => {
    const known = {
      PRIVACY_NEW_KEY: 'true',
      learningStatus: 'true',
      'new-guide-record': 'edit-guide-complete',
      'process-preview-first-tip': '1',
    }
    for (const [name, value] of Object.entries(known)) localStorage.setItem(name, value)
  })
  const other = await context.newPage()
  await other.goto(url)
  await other.getByRole('button', { name: 'Use it here' }).tap()
  await untilStarted(other)
  return other
}

/** The browser's own back button. The page may use it up; then there is no navigation to wait for. */
export const pressBack = (page: Page) => page.goBack({ timeout: 1000 }).catch(() => undefined)

/** Whether the browser would ask before it closes or reloads the page: there is work to lose. */
export const asksBeforeClosing = (page: Page): Promise<boolean> =>
  page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))

/** Where a thing has come to rest: a place taken while it slides in is wrong by the time of the touch. */
export async function placeOf(target: Locator) {
  const element = (await target.elementHandle())!
  // What is about to slide stands still for a moment too.
  await target.page().waitForFunction(() => !document.querySelector('[class*="-enter-active"]'))
  await element.waitForElementState('stable')
  const { x, y, width, height } = (await element.boundingBox())!
  return { x, y, width, height, middle: { x: x + width / 2, y: y + height / 2 } }
}

/** Turns the wheel of an open sheet to an option and confirms it. */
export async function pickOption(sheet: Locator, name: string) {
  // As a finger does it: the driver's own tap may scroll the wheel first, and then means another thing.
  const { middle } = await placeOf(sheet.getByRole('option', { name }))
  await sheet.page().touchscreen.tap(middle.x, middle.y)
  await sheet.getByRole('option', { name, selected: true }).waitFor()
  await sheet.getByRole('button').last().tap()
  await sheet.waitFor({ state: 'detached' })
}

/**
 * Cuts the connection of the current machine until there is a new one: the time between may be too short to be seen.
 */
export async function cutConnection({ page }: App, machine: Machine) {
  const cut = await page.evaluateHandle(() => DE.deviceManager.machine!.link)
  await pressAt(machine, { action: 'drop' })
  await page.waitForFunction((link) => DE.deviceManager.connected && DE.deviceManager.machine!.link !== link, cut, {
    timeout: 60_000,
  })
}

/** The machines at their cables; a single search leaves out one that is slow to answer. */
export const cabledMachines = async ({ page, machines }: App) => {
  const found = await page.waitForFunction(
    async (count) => {
      const list = await DE.deviceService.usbList()
      return list.length === count && list
    },
    machines.length,
    { timeout: 60_000, polling: 500 },
  )
  return (await found.jsonValue()) as DiscoveredDevice[]
}

/** The host alone, without a browser. */
export async function startHostProgram(options: Pick<AppOptions, 'cloud' | 'dataFolder' | 'machines' | 'port'> = {}) {
  const dataFolder = options.dataFolder ?? (await mkdtemp(join(tmpdir(), 'lathmere-e2e-')))
  // Searches for machines stay within this run's own addresses.
  const settings = JSON.stringify({ searchNetwork: false, cloud: options.cloud })
  if (!options.dataFolder) await writeFile(join(dataFolder, 'host-settings.json'), settings)
  const simulation = options.machines ? ['--simulation'] : []
  const host = startProgram('host.js', ['--port', String(options.port ?? 0), '--data', dataFolder, ...simulation])
  const stop = async () => {
    await host.stop()
    if (!options.dataFolder) await rm(dataFolder, { recursive: true, force: true })
  }
  const [url] = await host.lines(1)
  return { url, dataFolder, stop, kill: () => host.stop('SIGKILL') }
}

export async function startMachines(
  url: string,
  { machines = [], speed = 20 }: AppOptions,
  closing: (() => Promise<unknown>)[],
) {
  const block = new URL(url).hostname.split('.').slice(0, 3).join('.')
  const program = startProgram('machines.js', ['--block', block, '--models', machines.join(), '--speed', String(speed)])
  closing.push(program.stop)
  if (!machines.length) await answering(simulatedCloud(`${block}.1`))
  return (await program.lines(machines.length)).map((line) => {
    const [name, address, panel] = line.split(' ')
    return { name, address, panel }
  })
}

async function answering({ address, port }: { address: string; port: number }) {
  for (let attempt = 0; attempt < 100; attempt++) {
    if (await fetch(`http://${address}:${port}`).catch(() => null)) return
    await wait(100)
  }
  throw new Error('The simulated cloud does not answer')
}

function startProgram(name: string, args: string[]) {
  const file = join(dist, 'node', name)
  if (!existsSync(file)) throw new Error(`${file} is missing: npm run build`)
  const child: ChildProcess = spawn(process.execPath, ['--import', oneLoopback, file, ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = new Promise<void>((done) => child.once('exit', () => done()))
  const output = createInterface(child.stdout!)[Symbol.asyncIterator]()
  return {
    async lines(count: number) {
      const lines: string[] = []
      while (lines.length < count) {
        const { value, done } = await output.next()
        if (done) throw new Error(`${name} ended before it was ready`)
        lines.push(value)
      }
      return lines
    },
    async stop(signal: NodeJS.Signals = 'SIGTERM') {
      child.kill(signal)
      await ended
    },
  }
}
