import { afterEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { Accessories } from './accessories/accessories'
import { Device, httpLink, socketLink } from './device'
import { createFirmwareDoor } from './firmware-door'
import { useControl } from './panel/controls'
import { TkMachine } from './tk/tk-machine'

const machine = new TkMachine({ model: 'TK1', timeFactor: 1000 })
const accessories = new Accessories()
const door = createFirmwareDoor(machine, { accessories })
const ports = { firmware: 0, socket: 0, panel: 0 }
const links = { firmware: httpLink(8087, door.handler), socket: socketLink(8081, machine, { hasHeartbeat: true }) }
const device = new Device(machine, links, {}, { ports })
afterEach(() => device.close())

it('takes a package at once or after its command, refuses when told to, and is away until it has restarted', async () => {
  await device.start()
  const ask = async (path: string, body?: string) => {
    const reply = await fetch(`http://127.0.0.1:${device.ports.firmware}${path}`, body ? { method: 'POST', body } : {})
    return ((await reply.json()) as { result: string }).result
  }
  const socket = new WebSocket(`ws://127.0.0.1:${device.ports.socket}`)
  const life = new Promise((resolve) => socket.on('message', (text) => resolve(String(text))))
  socket.on('open', () => socket.send('0a:1b:2c:3d:4e:5f'))
  expect(await life).toBe('')

  useControl(door.troubles, { action: 'refuse-firmware', on: true })
  expect(await ask('/package?action=burn', '{"version": "40.30.020"}')).toBe('fail')
  useControl(door.troubles, { action: 'refuse-firmware', on: false })
  for (const [version, ...steps] of [
    ['40.30.020', '/package?action=burn'],
    ['40.30.021', '/package', '/burn?reboot=true'],
  ]) {
    expect(await ask('/upgrade_version')).toBe('ok')
    for (const step of steps)
      expect(await ask(step, step.includes('package') ? `{"version": "${version}"}` : '')).toBe('ok')
    await expect.poll(() => machine.state).toBe('off')
    await expect.poll(() => ask('/upgrade_version').catch(() => '')).toBe('ok')
    expect(machine.version).toBe(version)
  }
})
