import { afterAll, beforeAll, expect, test } from 'vitest'
import { pressAt, startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK2', 'TK1', 'TK2'] })
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
  await tap('Agree and continue')
  await app.page.waitForURL(/main\/home/)
})
afterAll(() => app?.close())

const dialog = () => app.page.getByRole('dialog', { name: 'Connect machine' })
const tap = (name: string | RegExp) =>
  app.page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .last()
    .tap()

async function open(tab: 'Wi-Fi' | 'Hotspot' | 'IP' | 'USB') {
  await tap(/^(Connect|Switch) machine$/)
  await dialog().getByRole('tab', { name: tab }).tap()
}

async function finish() {
  await dialog().getByText('Connected', { exact: true }).waitFor()
  await tap('Done')
  await dialog().waitFor({ state: 'detached' })
}

async function enterAddress(address: string) {
  await dialog().getByRole('textbox').fill(address)
  await tap('Confirm')
}

/** The current machine, and how many are connected. */
const connections = () =>
  app.page.evaluate(() => {
    const { currentInstanceId, deviceInfo, machines } = DE.deviceManager
    const connected = machines.filter(({ driver }: any) => driver)
    return [currentInstanceId, deviceInfo.type, connected.length]
  })

const back = () => app.page.evaluate(() => (globalThis as any).openApi.onBackPressed())

test('a typed address leads to its machine; a wrong one is named, an empty place can be tried again', async () => {
  await open('IP')
  await dialog().getByRole('textbox').tap()
  for (const key of '192.300.') await dialog().getByRole('button', { name: key, exact: true }).tap()
  await expect.poll(() => dialog().getByRole('textbox').inputValue()).toBe('192.300.')
  await tap('Confirm')
  await app.page.getByText("This isn't a valid IP address").waitFor()
  await enterAddress(app.machines[0].address.replace(/\d+$/, '77'))
  await dialog().getByText('Connection failed').waitFor()
  await tap('Try again')
  await dialog().getByText('Connection failed').waitFor()
  await tap('Cancel')
  await enterAddress(app.machines[0].address)
  await dialog().getByText('Connected', { exact: true }).waitFor()
  await pressAt(app.machines[0], { action: 'power', on: false })
  await dialog().getByRole('textbox').waitFor()
  await pressAt(app.machines[0], { action: 'power', on: true })
  await enterAddress(app.machines[0].address)
  await finish()
  await expect.poll(connections).toEqual(['TK2:TK2-SIM-0001:10', 'WIFI', 1])
})

test('another model is asked about while a project is open; a cancelled attempt leaves the connection that there was', async () => {
  const { page, machines } = app
  const asks = page.getByText("resets the project's processing parameters")
  await page.evaluate(() => {
    DE.projectStore.flags.haveOpenProject = true
  })
  await open('Wi-Fi')
  await dialog().getByRole('button', { name: 'TK1' }).tap()
  await asks.waitFor()
  await tap('Cancel')
  await asks.waitFor({ state: 'detached' })
  await page.evaluate(() => {
    DE.projectStore.flags.haveOpenProject = false
  })

  // The machine takes its time.
  let release = () => {}
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  const isToMachine = (url: URL) => !!url.searchParams.get('req_target_url')?.includes(machines[1].address)
  await page.route(isToMachine, (route) => held.then(() => route.continue()))
  await dialog().getByRole('button', { name: 'TK1' }).tap()
  await dialog().getByText('Connecting…').waitFor()
  expect(await back()).toBe(true)
  await dialog().getByRole('button', { name: 'Cancel' }).tap()
  await dialog().getByRole('tab', { name: 'Wi-Fi' }).waitFor()
  release()
  await page.waitForTimeout(1500)
  await expect.poll(connections).toEqual(['TK2:TK2-SIM-0001:10', 'WIFI', 1])

  await dialog().getByRole('button', { name: 'TK1' }).tap()
  await finish()
  await expect.poll(connections).toEqual(['TK1:TK1-SIM-0001:10', 'WIFI', 1])
})

test('a machine is reached in its own network, and by a cable', async () => {
  const { page } = app
  const enter = async (password: string) => {
    await page.getByRole('textbox', { name: 'Enter the password' }).fill(password)
    await tap('Confirm')
  }
  await pressAt(app.machines[2], { action: 'hold' })
  await open('Hotspot')
  await dialog().getByRole('button', { name: '0002' }).tap()
  await enter('something')
  await dialog().getByText('Connection failed').waitFor()
  await tap('Try again')
  await enter('lathmere')
  await finish()
  await expect.poll(connections).toEqual(['TK2:TK2-SIM-0002:10', 'WIFI', 1])
  await page.getByText('Connected by hotspot').waitFor()
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('lathmere"')

  await open('USB')
  await dialog().getByRole('button', { name: 'TK2' }).first().tap()
  await finish()
  await expect.poll(connections).toEqual([expect.stringContaining('TK2:'), 'SERIAL', 1])
  const openPorts = await page.evaluate(async () => {
    const { deviceService } = DE
    const ports = await deviceService.ports()
    return ports.filter(({ path }: { path: string }) => deviceService.getDevice(path)?.isOpen).length
  })
  expect(openPorts).toBe(1)

  await open('Wi-Fi')
  expect(await back()).toBe(true)
  await dialog().waitFor({ state: 'detached' })
  expect(app.errors).toEqual([])
})
