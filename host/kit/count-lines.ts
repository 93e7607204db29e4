import { closeSync, openSync, readSync } from 'node:fs'

export function countLines(path: string): number {
  const file = openSync(path, 'r')
  try {
    const buffer = Buffer.allocUnsafe(4 << 20)
    let lines = 0
    for (let read = readSync(file, buffer); read; read = readSync(file, buffer))
      for (let at = buffer.indexOf(0x0a); at >= 0 && at < read; at = buffer.indexOf(0x0a, at + 1)) lines++
    return lines
  } finally {
    closeSync(file)
  }
}
