import { afterEach, expect, it } from 'vitest'
import { Bz1Machine } from './bz1/bz1-machine'
import { FlatbedMachine } from './flatbed/flatbed-machine'
import type { SimulatedMachine } from './machine'
import { TextProgram } from './motion/program'
import { TkMachine } from './tk/tk-machine'

let machine: SimulatedMachine
afterEach(() => machine.dispose())

const MACHINES = {
  TK2: () => new TkMachine({ model: 'TK2', timeFactor: Infinity }),
  NL1: () => new FlatbedMachine({ model: 'NL1', timeFactor: Infinity }),
  BZ1: () => new Bz1Machine({ timeFactor: Infinity }),
}

/** Runs each program as one that moves the head, and answers where that stands at the end. */
async function place(...programs: string[]) {
  for (const program of programs) {
    machine.runText(`M17 S1\n${program}\n`, 'jog')
    await expect.poll(() => machine.state).toBe('idle')
  }
  return machine.position
}

it('counts on from one program to the next, until it is told otherwise or sent home', async () => {
  machine = MACHINES.TK2()
  machine.x = 0
  expect(await place('G0 X30 Y20', 'G92 X100', 'G0 X110')).toEqual({ x: 40, y: 20 })
  machine.moveHead(200, 100)
  expect(await place('G0 X100 Y20')).toEqual({ x: 190, y: 100 })
  expect(await place('M28', 'G0 X10 Y10')).toEqual({ x: 10, y: 10 })
})

it.each([
  ['BZ1', 20],
  ['NL1', 10],
] as const)('%s takes places for distances as long as it does', async (name, x) => {
  machine = MACHINES[name]()
  expect(await place('G91 X10', 'G0 X10')).toEqual({ x, y: 0 })
})

it.each(['NL1', 'TK2'] as const)(
  '%s is stopped: the height stays, and only a TK brings its head back',
  async (name) => {
    machine = MACHINES[name]()
    machine.timeFactor = 1
    const { x } = machine.position
    machine.storeJob(() => new TextProgram('M17 S1\nG92 X0\nG0 X200 Z40 F6000\nM18\n'))
    machine.pressStart()
    await expect.poll(() => machine.position.x).toBeGreaterThan(x + 10)
    const way = machine.position.x - x
    machine.stop()
    expect(machine.position.x).toBe(name === 'TK2' ? x : x + way)
    expect(machine.places.Z / 1000).toBeCloseTo(way / 5, 2)
  },
)
