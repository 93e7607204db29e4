/** Runs a measure and prints its line: name, value, unit, target and whether the value keeps it. */
export async function measure(name: string, unit: string, target: number, run: () => number | Promise<number>) {
  const value = await run()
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

/** The middle of several runs in milliseconds; the first ones, in which code is still being compiled, do not count. */
export async function medianTime(run: () => unknown, runs = 5, warmUps = 2) {
  const times: number[] = []
  for (let index = -warmUps; index < runs; index++) {
    const started = performance.now()
    await run()
    if (index >= 0) times.push(performance.now() - started)
  }
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)]
}

export const MEGABYTE = 1024 ** 2
const atStart = process.memoryUsage.rss()

/** The most memory that the whole process takes beyond what it began with, in megabytes. */
export async function growth(run: () => Promise<unknown>) {
  globalThis.gc!()
  let most = 0
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss())
  }, 5)
  await run()
  clearInterval(watch)
  return (Math.max(most, process.memoryUsage.rss()) - atStart) / MEGABYTE
}
