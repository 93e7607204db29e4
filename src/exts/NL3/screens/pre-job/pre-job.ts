import {
  mayStop,
  passChecks,
  Refused,
  whyUnmeasured,
  type About,
  type Check,
  type Job,
  type JobPageState,
  type PageForm,
} from '@lathmere/framework'
import { reactive } from 'vue'
import { CAMERA_CHECKS, CHECKS, free, type Part, type PartCheck } from '../../checks'
import type { Nl3 } from '../../info'
import type { Tool } from '../../tool-look'
import { foundAt, measureFor, toolToMeasure } from '../measuring/measuring'

/** Run that is about to be sent, or marks for a camera. */
interface Task {
  readonly checks: readonly (Check<Nl3> | PartCheck)[]
  readonly about: About
  /** Its height has to be found out first. */
  readonly measured?: Tool
}

export function taskOf(job: Job, index: number): Task {
  const run = job.runs[index]
  return { checks: CHECKS.send, about: { job, run }, measured: toolToMeasure(job.mode, run) }
}
/** Marks by which a phone's camera is calibrated. */
export const CAMERA_MARKS: Task = { checks: CAMERA_CHECKS, about: {} }

export type CheckedPart = Part | 'height'
export type Mark = 'waiting' | 'running' | 'passed' | 'failed'

interface Problem {
  readonly part: CheckedPart
  readonly text: string
  /** The machine is at work, and the user may end that. */
  readonly mayStop?: boolean
}

interface State {
  stage: 'idle' | 'checking' | 'measuring' | 'failed' | 'passed'
  problems: Problem[]
  /** Whether not all could be looked at. */
  isCutShort: boolean
}

/**
 * Stands before a job: names what is missing, measures how high the material lies, and hands on what it has found out.
 * Reactive.
 */
export function createPreJob(machine: Nl3, taskNow: () => Task, onPassed: (found: PageForm) => unknown) {
  const state = reactive<State>({ stage: 'idle', problems: [], isCutShort: false })
  let turn = new AbortController()
  return {
    get task() {
      return taskNow()
    },
    get stage() {
      return state.stage
    },
    problemsOf: (part: CheckedPart) => state.problems.filter((problem) => problem.part === part),
    markOf: (part: CheckedPart) => markOf(state, part),
    /** A height that the user has measured himself stands in for the machine's. */
    async start(typed?: number): Promise<void> {
      turn.abort()
      turn = new AbortController()
      const { signal } = turn
      const height = await prepare(machine, state, taskNow(), signal, typed)
      if (signal.aborted) return
      const isPassed = isFaultless(state)
      state.stage = isPassed ? 'passed' : 'failed'
      if (isPassed) await onPassed(height === undefined ? {} : foundAt(height, machine.info))
    },
    /** Measures the height for a user who would rather not type it. */
    measure: () => measureFor(machine, taskNow().measured!, taskNow().about),
    end() {
      turn.abort()
      state.stage = 'idle'
    },
  }
}
export type PreJob = ReturnType<typeof createPreJob>

const isFaultless = ({ problems, isCutShort }: State): boolean => !problems.length && !isCutShort

function markOf({ stage, problems, isCutShort }: State, part: CheckedPart): Mark {
  if (problems.some((problem) => problem.part === part)) return 'failed'
  if (part === 'height') return stage === 'measuring' ? 'running' : stage === 'passed' ? 'passed' : 'waiting'
  return stage === 'checking' ? 'running' : stage === 'idle' || isCutShort ? 'waiting' : 'passed'
}

/**
 * Looks for all that is missing. Answers the height of the material, which is measured unless the user has typed it.
 */
async function prepare(
  machine: Nl3,
  state: State,
  task: Task,
  signal: AbortSignal,
  typed?: number,
): Promise<number | undefined> {
  Object.assign(state, { stage: 'checking', problems: [], isCutShort: false })
  try {
    await findProblems(machine, state, task, signal)
    if (!isFaultless(state) || !task.measured || typed !== undefined) return typed
    state.stage = 'measuring'
    return await measureFor(machine, task.measured, task.about)
  } catch (error) {
    if (signal.aborted) return undefined
    const { app } = machine
    app.log.warn('the material was not measured', error)
    state.problems.push({ part: 'height', text: app.text(whyUnmeasured(error)) })
    return undefined
  }
}

/**
 * Names all at once: nobody likes to walk to the machine for each of them. Checks that ask the user come last, when
 * nothing is missing.
 */
async function findProblems(machine: Nl3, state: State, { checks, about }: Task, signal: AbortSignal): Promise<void> {
  for (const check of checks.toSorted((a, b) => Number('part' in b) - Number('part' in a))) {
    const named = 'part' in check ? check : undefined
    if (!named && state.problems.length) return
    try {
      await passChecks(machine, [named ? { ...named, explain: undefined } : check], { ...about, signal })
    } catch (error) {
      signal.throwIfAborted()
      const isRefused = error instanceof Refused
      if (!isRefused) machine.app.log.error(`${check.name} could not be checked`, error)
      const reason = isRefused ? named?.reason(machine, about) : { key: 'common.network_error_retry' }
      if (reason)
        state.problems.push({
          part: named?.part ?? 'machine',
          text: machine.app.text(reason.key, reason.values),
          mayStop: check === free && (await mayStop(machine)),
        })
      state.isCutShort = !isRefused || !named || !!named.isDecisive
      if (state.isCutShort) return
    }
  }
}

const preJobs = new WeakMap<JobPageState, PreJob>()
/** The check of a job's page, whose bar starts it and whose panel shows it. */
export function preJobOf(machine: Nl3, page: JobPageState): PreJob {
  const known = preJobs.get(page)
  if (known) return known
  const preJob = createPreJob(machine, () => (page.job ? taskOf(page.job, page.next) : CAMERA_MARKS), page.send)
  preJobs.set(page, preJob)
  return preJob
}
