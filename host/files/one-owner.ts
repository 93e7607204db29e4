import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { toPagePath } from '../paths/path-resolver'

const FILE = 'running-at'

/** Two hosts that write into one folder would undo what the other has saved. */
export async function refuseSecondHost(dataRoot: string) {
  const address = readAddress(dataRoot)
  const page = address && (await readPage(address))
  // After a crash nobody answers there, or one with other data.
  if (page && page.includes(JSON.stringify(toPagePath(dataRoot))))
    throw new Error(
      `it runs already at ${address}. Another one starts with: npm start -- --port 5300 --data another-folder`,
    )
}

/** Answers the function that gives the folder free. */
export function ownData(dataRoot: string, address: string) {
  const file = join(dataRoot, FILE)
  writeFileSync(file, address)
  return () => rmSync(file, { force: true })
}

const readPage = (address: string) =>
  fetch(address, { signal: AbortSignal.timeout(3000) })
    .then((answer) => answer.text())
    .catch(() => '')

function readAddress(dataRoot: string) {
  try {
    return readFileSync(join(dataRoot, FILE), 'utf8')
  } catch {
    return ''
  }
}
