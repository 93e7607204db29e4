import { afterEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { Device, httpLink, socketLink } from './device'
import { createFirmwareDoor, type FirmwareDoorOptions } from './firmware-door'
import { useControl } from './panel/controls'
import { TkMachine } from './tk/tk-machine'

let device: Device<TkMachine, 'firmware' | 'socket'>
afterEach(() => device.close())

async function start(options: FirmwareDoorOptions) {
  const machine = new TkMachine({ model: 'TK1', timeFactor: 1000 })
  const door = createFirmwareDoor(machine, options)
  const ports = { firmware: 0, socket: 0, panel: 0 }
  const links = { firmware: httpLink(8087, door.handler), socket: socketLink(8081, machine, { hasHeartbeat: true }) }
  device = await new Device(machine, links, {}, { ports }).start()
  return { machine, door }
}

it.each([
  { way: 'at once', greeting: '/upgrade_version?force_upgrade=1', steps: ['/package?action=burn'] },
  {
    way: 'after its script',
    greeting: '/upgrade_version',
    steps: ['/script', '/package', '/burn?reboot=true'],
    needsScript: true,
  },
])('takes a package $way, refuses when told to, and is away until it has restarted', async (about) => {
  const { greeting, steps, needsScript } = about
  const { machine, door } = await start({ needsScript })
  const ask = async (path: string, body?: string) => {
    const reply = await fetch(`http://127.0.0.1:${device.ports.firmware}${path}`, body ? { method: 'POST', body } : {})
    return ((await reply.json()) as { result: string }).result
  }
  const socket = new WebSocket(`ws://127.0.0.1:${device.ports.socket}`)
  const life = new Promise((resolve) => socket.on('message', (text) => resolve(String(text))))
  socket.on('open', () => socket.send('0a:1b:2c:3d:4e:5f'))
  expect(await life).toBe('')

  const PACKAGE = '{"version": "40.30.020"}'
  useControl(door.troubles, { action: 'refuse-firmware', on: true })
  expect(await ask(steps[0], PACKAGE)).toBe('fail')
  useControl(door.troubles, { action: 'refuse-firmware', on: false })
  expect(await ask(greeting)).toBe('ok')
  for (const step of steps) expect(await ask(step, step.startsWith('/burn') ? undefined : PACKAGE)).toBe('ok')
  await expect.poll(() => machine.state).toBe('off')
  await expect.poll(() => ask(greeting).catch(() => '')).toBe('ok')
  expect(machine.version).toBe('40.30.020')
})
