import { raceWithTimeout } from '@/common/timing'
import type { Machine } from './machine'

/** Longest time for which an answer is awaited that the machine may owe (ms). */
const ANSWER_LIMIT_MS = 5000

/**
 * The answer to a question, if it comes soon. A machine can be used without it: at work it may be silent, and nobody
 * could stop it if it weren't connected.
 */
export const unlessSilent = <T>({ app }: Machine<any, any>, answer: Promise<T>): Promise<T | undefined> =>
  raceWithTimeout(answer, ANSWER_LIMIT_MS).catch((error) => {
    app.log.warn('the machine owes an answer', error)
    return undefined
  })
