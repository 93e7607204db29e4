import { setTimeout as wait } from 'node:timers/promises'

/** A browser with one page, as far as its driver can do it. */
export interface Remote {
  open(url: string): Promise<unknown>
  /** Runs a function in the page; arguments and result must be plain data. */
  ask<Args extends unknown[], Result>(question: (...args: Args) => Result, ...args: Args): Promise<Awaited<Result>>
  tapAt(x: number, y: number): Promise<unknown>
  /** The browser's own button. */
  pressBack(): Promise<unknown>
  close(): Promise<void>
}

const LONGEST_WAIT = 60_000
/** A press that comes sooner, where the last one was, is taken for the second half of a double click. */
const GLANCE = 420

export async function until({ ask }: Pick<Remote, 'ask'>, question: () => unknown) {
  const end = Date.now() + LONGEST_WAIT
  while (!(await ask(question))) {
    if (Date.now() > end) throw new Error(`In vain waited for ${question}`)
    await wait(50)
  }
}

/** The middle of a button that can be tapped, found by the beginning of its name. */
function findButton(name: string, within: string): [number, number] | undefined {
  for (const button of document.querySelectorAll<HTMLElement>(`${within} button:enabled`)) {
    const { x, y, width, height } = button.getBoundingClientRect()
    const middle = [Math.round(x + width / 2), Math.round(y + height / 2)] as [number, number]
    const isFree = width > 0 && button.contains(document.elementFromPoint(...middle))
    if (isFree && (button.ariaLabel ?? button.innerText).trim().startsWith(name)) return middle
  }
  return undefined
}

/** Taps a button where it has come to rest. */
export async function tap({ ask, tapAt }: Remote, name: string, within = 'body') {
  const end = Date.now() + LONGEST_WAIT
  let last = ''
  while (Date.now() < end) {
    const place = await ask(findButton, name, within)
    if (place && place.join() === last) return tapAt(...place)
    last = place?.join() ?? ''
    await wait(GLANCE)
  }
  throw new Error(`There is no button "${name}" in ${within}`)
}
