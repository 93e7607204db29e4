/*
 * Drives the machine directly, without network or panel, and checks what it burns, says and
 * complains of. Most tests build a program text, store it, press the button and wait for the word
 * that ends the job. With infinite speed only the result counts; tests that step in during a run
 * use real speed. The machine is shared with the helpers, so create must come first in each test.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { TkMachine, type TkMachineOptions } from './tk-machine'
import { TextProgram } from '../motion/program'

let machine: TkMachine
afterEach(() => machine.switchPower(false))

function create(options: Partial<TkMachineOptions> = {}) {
  machine = new TkMachine({ model: 'TK2', timeFactor: Infinity, ...options })
  const words: string[] = []
  machine.on('word', (word) => words.push(word))
  return words
}

/**
 * Hears only words said after this call, so it has to be called before the step that causes them.
 */
const until = (word: string) =>
  new Promise<void>((resolve) => {
    const listen = (said: string) => {
      if (said !== word) return
      machine.off('word', listen)
      resolve()
    }
    machine.on('word', listen)
  })

/**
 * Wraps a body in the usual opening and ending. The head sets the origin: G92 X0Y0 counts from
 * where the head stands, while G90 alone leaves the bed's coordinates.
 */
const job = (body: string, { head = 'G92 X0Y0', pointing = 1, tail = 'G90\nM18\n' } = {}) =>
  `# tk2 HEAD\nM17 S1\nM207 S${pointing}\nM106 S0\nM205 X430 Y400\nM101\n${head}\nG0 F9600\nG1 F1000\n${body}\n# END\n${tail}`

async function burn(text: string) {
  machine.storeJob(() => new TextProgram(text))
  // Listens before the press, so that a quick end isn't missed.
  const over = until('ok:IDLE')
  machine.pressStart()
  await over
}

describe('burning', () => {
  it('burns a square from where the head stands, with the origin that the program sets', async () => {
    create()
    machine.moveHead(100, 50)
    // G92 names the place at 100, 50 as 10, 20, so the first move goes nowhere and the square
    // reaches 102, 52.
    await burn(job('G0 X10 Y20\nG1 X12 S500 F1200\nG1 Y22\nG1 X10\nG1 Y20\nG0 S0', { head: 'G92 X10Y20' }))
    expect(machine.complaints).toEqual([])
    expect(machine.picture.bounds()).toEqual({ left: 1000, top: 500, right: 1021, bottom: 521 })
    // Half power gives 128 of 255. The next point lies inside the square and stays blank.
    expect(machine.picture.at(101, 50)).toBe(128)
    expect(machine.picture.at(101, 51)).toBe(0)
    expect(machine.lastReport?.burnt).toBeCloseTo(8)
  })

  it('burns scan rows cell by cell, forwards and backwards, in the same columns', async () => {
    create()
    // Y1.05 is the middle of cell row 10 and Y1.15 that of row 11. From X2 to X2.3 are cells 20 to
    // 22 at full power, then 23 and 24 at 40 %, which is 102 of 255.
    const rows = ['G0 X1 Y1.05', 'G1 X2 S0 F4800', 'G1 X2.3 S1000', 'G1 X2.5 S400', 'G1 X3 S0']
    const back = ['G1 Y1.15', 'G1 X2.5 S0', 'G1 X2.3 S400', 'G1 X2 S1000', 'G1 X1 S0']
    await burn(job([...rows, ...back].join('\n'), { head: 'G90' }))
    const box = { left: 19, top: 10, right: 26, bottom: 12 }
    const row = [0, 255, 255, 255, 102, 102, 0]
    expect([...machine.picture.read(box)]).toEqual([...row, ...row])
  })

  it('crosses the cells of a slope once each, whichever way it runs', async () => {
    create()
    const slope = 'G0 X1 Y1\nG1 X1.4 Y1.8 S1000\nG0 S0'
    await burn(job(slope, { head: 'G90' }))
    const forwards = machine.picture.read({ left: 9, top: 9, right: 16, bottom: 20 })
    // Without this the first slope would still be there, and the comparison would prove nothing.
    machine.picture.clear()
    await burn(job('G0 X1.4 Y1.8\nG1 X1 Y1 S1000\nG0 S0', { head: 'G90' }))
    expect(machine.picture.read({ left: 9, top: 9, right: 16, bottom: 20 })).toEqual(forwards)
    // The slope is 4 cells wide and 8 high, and burns one cell for each step along its longer
    // side.
    expect(forwards.filter(Boolean)).toHaveLength(8)
  })

  it('only points while it frames, round after round until it is stopped', async () => {
    const words = create({ timeFactor: 1 })
    machine.frame(job('G1 X0.02 S30\nG1 X0', { pointing: 0 }))
    // One round is 0.04 mm, so this much time takes many of them.
    await expect.poll(() => machine.seconds).toBeGreaterThan(0.2)
    expect(words).toEqual([])
    machine.stop()
    expect(words).toEqual(['ok:IDLE'])
    expect(machine.picture.bounds()).toBeNull()
    expect(machine.complaints).toEqual([])
  })

  it.each([
    ['outside the area', 'G0 X425 Y10\nG1 X435 S300\nG1 S0', 'err:limitCheck', /fires outside/],
    ['in a fast move', 'G1 X5 S300\nG0 X10', 'ok:ERROR', /travels with the laser on/],
    ['at the end', 'G1 X5 S300', 'ok:ERROR', /ends with the laser on/],
    ['without motors', 'M17 S0\nG1 X5 S300', 'ok:ERROR', /M17/],
  ])('stops a program that fires %s', async (_, body, word, complaint) => {
    const words = create()
    await burn(job(body, { head: 'G90' }))
    // The fault's own word comes between the start and the end, and the machine is idle again
    // without help.
    expect(words).toEqual(['ok:WORKING_ONLINE', word, 'ok:IDLE'])
    expect(machine.complaints).toEqual([expect.stringMatching(complaint)])
    expect(machine.state).toBe('idle')
  })

  it('takes the time that its speed and acceleration ask for', async () => {
    create()
    // The cross lies 16 mm left of the beam, which leaves 84 of the 100 mm. Each ramp lasts 0.1 s
    // at half the speed on average, so both together add 0.1 s.
    await burn(job('G1 X100 S10 F6000\nG1 S0', { head: 'G90' }))
    // 84 mm from where the head stands at first at 100 mm/s, and the ramps at 1000 mm/s².
    expect(machine.lastReport?.seconds).toBeCloseTo(0.84 + 0.1, 2)
  })
})

it('shows a frame where its cross goes, and marks the bed where its light spot rests', async () => {
  // Must come before create, as the machine sets its timer while it is built.
  vi.useFakeTimers({ toFake: ['setInterval'] })
  create({ timeFactor: 1 })
  machine.frame(job('G1 X10', { pointing: 0 }))
  // The beam runs from 16 to 26 mm; the outline is moved back by the cross's 16 mm.
  expect(machine.outline).toEqual([[0, 0, 10, 0]])
  machine.stop()
  machine.lightPower = 30
  // Three ticks of 3 s: the first notes the place, the later ones find it unchanged and burn.
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()
  expect(machine.picture.at(machine.position.x, machine.position.y)).toBeGreaterThan(0)
})

describe('buttons and sensors', () => {
  // 100 mm at 1 mm/s keep the machine busy for the whole test.
  const long = job('G1 X100 S300 F60\nG1 S0', { head: 'G92 X0Y0' })

  it('starts, pauses, goes on and is cancelled by hand', () => {
    const words = create({ timeFactor: 1 })
    machine.pressStart()
    expect(words).toEqual([])
    expect(machine.storeJob(() => new TextProgram(long))).toBe(true)
    machine.pressStart()
    machine.pressStart()
    expect(machine.state).toBe('paused')
    // A paused job still counts as work, so a new one is refused.
    expect(machine.storeJob(() => new TextProgram(long))).toBe(false)
    machine.pressStart()
    machine.pressCancel()
    expect(words).toEqual(['ok:WORKING_ONLINE', 'ok:PAUSING', 'ok:WORKING_ONLINE', 'M314 N3', 'ok:IDLE'])
    expect(machine.state).toBe('idle')
  })

  it('does not fire without its key', () => {
    const words = create({ model: 'TK3', timeFactor: 1 })
    machine.turnKey(false)
    machine.storeJob(() => new TextProgram(long))
    machine.pressStart()
    // The refused start keeps the job, so it can begin once the key is back.
    expect(machine.state).toBe('ready')
    machine.turnKey(true)
    machine.pressStart()
    machine.turnKey(false)
    expect(machine.state).toBe('idle')
    const pulled = ['M66 S1', 'ok:KEY_LOCK_ERROR']
    // The same pair comes twice: first from a refused start, then from a job that the pulled key
    // ends.
    expect(words).toEqual([...pulled, 'M66 S0', 'ok:WORKING_ONLINE', ...pulled, 'ok:IDLE'])
  })

  it('refuses a job without its card, and says which sensor ended one', () => {
    const words = create({ timeFactor: 1 })
    machine.hasCard = false
    expect(machine.storeJob(() => new TextProgram(long))).toBe(false)
    machine.startFromCard()
    machine.raise('err:flameCheck')
    expect(words).toEqual(['ok:WORKING_OFFLINE', 'err:flameCheck', 'ok:IDLE'])
  })

  it('says when it is back at its origin, and only that', async () => {
    const words = create()
    const home = until('M28')
    machine.runText('M205 X430 Y400\nM28\n', 'jog')
    await home
    // Leaves time for a late ok:IDLE, which a mere return to the origin must not say.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(words).toEqual(['M28'])
    expect(machine.position).toEqual({ x: 0, y: 0 })
    expect(machine.state).toBe('idle')
  })
})
