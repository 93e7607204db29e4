import type { App } from '@lathmere/framework'

const numberOf = (line: string, letter: string): number | undefined => {
  const found = new RegExp(`${letter}(-?\\d+(?:\\.\\d+)?)`).exec(line)
  return found ? Number(found[1]) : undefined
}

/** Turns the lines of a foreign program into the machine's own places, which are all negative. */
export function createTranslator(): (line: string) => string {
  let isRelative = false
  let x = 0
  let y = 0
  return (line) => {
    if (/^G9[01]/.test(line)) {
      isRelative = line.startsWith('G91')
      return ''
    }
    const [, code] = /G(\d+)/.exec(line) ?? []
    if (Number(code) > 1 || code === undefined || line.includes('G0 Z')) return line
    const toX = numberOf(line, 'X')
    const toY = numberOf(line, 'Y')
    const next = (at: number, to?: number) => (isRelative ? -(Math.abs(at) + (to ?? 0)) : to === undefined ? at : -to)
    x = next(x, toX)
    y = next(y, toY)
    const feed = numberOf(line, 'F')
    const power = numberOf(line, 'S')
    return [
      `G${Number(code)}`,
      ...(toX === undefined ? [] : [`X${x.toFixed(3)}`]),
      ...(toY === undefined ? [] : [`Y${y.toFixed(3)}`]),
      ...(feed === undefined ? [] : [`F${feed}`]),
      ...(power === undefined ? [] : [`S${Math.trunc(power)}`]),
    ].join(' ')
  }
}

const TARGET = 'importGcode.txt'

/** Answers the name of the new file. Neither is ever held as a whole. */
export async function importProgram({ files }: App, path: string): Promise<string> {
  const translate = createTranslator()
  let written: Promise<unknown> = Promise.resolve()
  await files.readLineByLine(path, (line) => {
    const text = translate(line)
    written = written.then(() => files.writeGCode(TARGET, `${text}\n`, false))
    // A failure is told at the end.
    written.catch(() => undefined)
  })
  await written
  await files.writeGCode(TARGET, '\n', true)
  return TARGET
}
