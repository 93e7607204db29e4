import { existsSync, readFileSync } from 'node:fs'

/** Only Linux tells how much memory other processes take. */
const tellsMemory = existsSync('/proc/self/smaps_rollup')

/** Runs a measure and prints its line: name, value, unit, target and whether the value keeps it. */
export async function measure(name: string, unit: string, target: number, run: () => number | Promise<number>) {
  const value = await run()
  if (Number.isNaN(value) && !tellsMemory) {
    console.log(`${name.padEnd(52)} memory isn’t measured on this system`)
    return
  }
  const verdict = value <= target ? 'ok' : 'over'
  const columns = [
    name.padEnd(52),
    value.toFixed(1).padStart(9),
    unit.padEnd(5),
    `target ${target}`.padEnd(14),
    verdict,
  ]
  console.log(columns.join(' '))
}

/**
 * The middle of several runs in milliseconds; the first ones, in which code is still being compiled, do not count.
 * Neither does what prepares each run.
 */
export async function medianTime(run: () => unknown, runs = 5, warmUps = 2, prepare?: () => unknown) {
  const times: number[] = []
  for (let index = -warmUps; index < runs; index++) {
    await prepare?.()
    const started = performance.now()
    await run()
    if (index >= 0) times.push(performance.now() - started)
  }
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)]
}

/**
 * Megabytes that the kit's processes take: all that this program has started. What they share counts once. Where the
 * system doesn't tell, this is no number.
 */
export function kitMemory(): number {
  if (!tellsMemory) return NaN
  const { pid } = process
  const started = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').split(' ').filter(Boolean)
  return started.map(processMemory).reduce((total, each) => total + each, 0)
}

function processMemory(pid: string): number {
  try {
    return Number(/^Pss:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1] ?? 0) / 1024
  } catch {
    // It has ended meanwhile.
    return 0
  }
}

/** The most memory that the kit takes meanwhile, in megabytes. */
export async function mostKitMemory(run: () => Promise<unknown>): Promise<number> {
  let most = 0
  const watch = setInterval(() => {
    most = Math.max(most, kitMemory())
  }, 10)
  await run()
  clearInterval(watch)
  return Math.max(most, kitMemory())
}
