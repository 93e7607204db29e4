import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const FILE = 'running-at'

/** Two hosts that write into one folder would undo what the other has saved. */
export async function refuseSecondHost(dataRoot: string) {
  const address = readAddress(dataRoot)
  // Nobody answers after a crash, or somebody else.
  const answer = address && (await fetch(address, { signal: AbortSignal.timeout(3000) }).catch(() => null))
  if (answer && answer.headers.get('set-cookie')?.startsWith('lathmere-'))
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

function readAddress(dataRoot: string) {
  try {
    return readFileSync(join(dataRoot, FILE), 'utf8')
  } catch {
    return ''
  }
}
