import { raceWithTimeout } from '@/common/timing'
import type { Machine } from './machine'
import type { MachineInfo } from './model'

/** Milliseconds for which a machine is waited for that may never answer. */
const PATIENCE = 5000

/**
 * Takes over what a machine answers to a question without which it can be used as well. While it does not, what was
 * known of it stays; an answer that comes late counts, too.
 */
export async function learnFacts<Info extends MachineInfo>(
  machine: Machine<Info, any>,
  question: Promise<Partial<Info>>,
): Promise<void> {
  const learnt = question.then((facts) => machine.update(facts))
  await raceWithTimeout(learnt, PATIENCE).catch((error) =>
    machine.host.log.warn('the machine keeps something to itself', error),
  )
}
