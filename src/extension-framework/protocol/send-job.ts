import type { Around } from '../job/job'
import type { Link, Transfer } from '../machine/link'

/** Bare, and without an end until the machine has taken it. */
export async function sendJob(
  link: Link,
  path: string,
  transfer: Transfer,
  url: string,
  around?: Around,
): Promise<void> {
  const reply = await link.upload(path, transfer, { url, around, isBare: true })
  if ((reply?.data?.code ?? reply?.code) !== 0) throw new Error('the machine refused the job')
}
