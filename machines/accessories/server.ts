import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { listen } from '../listen'
import { readBytes } from '../http'
import { type Controls, describeControls, useControl } from '../panel/controls'
import { createPanel } from '../panel/panel'
import type { Accessories } from './accessories'
import { Radio } from './radio'

/** The page of the accessories, and the radio link by which a phone reaches one of them. */
export async function startAccessories(accessories: Accessories, place: { address: string; port: number }) {
  const dongle: Controls = {
    plugged: {
      label: 'Plugged in',
      get: () => accessories.hasDongle,
      set: (isPlugged) => {
        accessories.hasDongle = isPlugged
      },
    },
  }
  const things = [
    { title: 'Dongle at the machine', values: () => ({}), controls: () => dongle },
    ...accessories.all.map((accessory) => ({
      title: accessory.name,
      values: () => accessory.values(),
      controls: () => accessory.controls(),
    })),
  ]
  // A control is named by its thing's place and its own name.
  const controlsOf = (index: number): Controls =>
    Object.fromEntries(Object.entries(things[index].controls()).map(([name, control]) => [`${index}.${name}`, control]))

  const radio = new Radio(accessories)
  const panel = createPanel({
    state: () => ({
      name: 'Simulated accessories',
      groups: things.map(({ title, values }, index) => ({
        id: `thing-${index}`,
        title,
        values: values(),
        controls: describeControls(controlsOf(index)),
      })),
    }),
    act(action) {
      useControl(controlsOf(parseInt(action.action)), action)
      accessories.tellLinks()
    },
    routes: {
      'POST /radio/frame': async (request) => ({
        type: 'application/octet-stream',
        body: radio.answer(await readBytes(request)) ?? '',
      }),
    },
  })
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://accessories')
    if (pathname === '/radio/link') void radio.connect(Number(searchParams.get('id')), response)
    else if (pathname === '/radio/firmware') void radio.install(request, response)
    else panel(request, response)
  })
  const port = await listen(server, place.port, place.address)
  const { address } = server.address() as AddressInfo
  return {
    url: `http://${address}:${port}/`,
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
