import { isPlainObject } from 'es-toolkit'
import type { Component } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import type { JobPage } from './job'

/** The state of a job on the screens: those of the machine, and the sending before them. */
export const PROCESS_STATUS = {
  SENDING: 'Sending',
  READY: PROCESSING_EVENT.BEFORE_START,
  PROCESSING: PROCESSING_EVENT.START_PROCESS,
  PAUSE: PROCESSING_EVENT.PAUSE_PROCESS,
  PROCESSED: PROCESSING_EVENT.FINISH_PROCESS,
  IDLE: PROCESSING_EVENT.IDLE,
  CANCEL: PROCESSING_EVENT.CANCEL_PROCESS,
  DISCONNECT: PROCESSING_EVENT.DISCONNECT,
  HEAT_STARTED: PROCESSING_EVENT.HEAT_STARTED,
  DRAIN: PROCESSING_EVENT.DRAIN,
} as const

interface Place {
  component?: Component
  /** Entries such as "onHandlePause" are the component's event handlers. */
  props?: Record<string, unknown>
}

/** A step of a job, with what a model puts into the places of the job page. */
export interface JobStep {
  name: string
  placeholder?: { header?: Place; rightSider?: Place }
}

type Fields = Record<string, unknown>
const isRecord = (value: unknown, key: string): value is Fields => key !== 'component' && isPlainObject(value)

/**
 * Fields of both; the model wins, and of two functions both run. Every "props" record gets the shared properties; what
 * lies in it is handed on as it is.
 */
function mergeFields(page: unknown, model: unknown, key: string, shared: Fields, isProp = false): unknown {
  if (typeof page === 'function' && typeof model === 'function' && key !== 'component')
    return (...args: unknown[]) => {
      page(...args)
      model(...args)
    }
  if (isProp || (!isRecord(page, key) && !isRecord(model, key))) return model === undefined ? page : model
  if (model !== undefined && !isRecord(model, key)) return model
  const sides = [page, model].map((side) =>
    isRecord(side, key) ? (key === 'props' ? { ...side, ...shared } : side) : ({} as Fields),
  )
  const names = new Set(sides.flatMap(Object.keys))
  const [first, second] = sides
  const isProps = key === 'props'
  return Object.fromEntries(
    Array.from(names, (name) => [name, mergeFields(first[name], second[name], name, shared, isProps)]),
  )
}

/** The model's steps in the model's order, filled up from the page's own; the page's when the model names none. */
export function mergeSteps(pageSteps: JobStep[], modelSteps: readonly JobStep[] = [], shared: Fields = {}): JobStep[] {
  if (!modelSteps.length) return pageSteps
  return modelSteps.map(({ name }) => {
    const [page, model] = [pageSteps, modelSteps].map((steps) => steps.find((step) => step.name === name))
    return mergeFields(page, model, '', shared) as JobStep
  })
}

/** What the user does at the machine, so that the job begins or goes on. */
export function buttonTip({ machine, job, progress }: Pick<JobPage, 'machine' | 'job' | 'progress'>): string {
  const { jobScreen } = machine.model
  if (progress.hasBegun) return jobScreen?.resumeTip ?? 'device.process.press_to_resume'
  return (job && jobScreen?.startTip?.(job.mode, job.runs[job.sent ?? 0])) ?? 'ipad.process.process_ready_tip1'
}

/** The job waits for the button: it has never begun, or has rested. */
export const waitingTitle = ({ progress }: Pick<JobPage, 'progress'>): string =>
  progress.hasBegun ? 'ipad.process.process_paused' : 'ipad.process.ready'
