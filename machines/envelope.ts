import type { IncomingMessage } from 'node:http'
import { httpHandler, readText, sendAnswer } from './http'

export type Query = Readonly<Record<string, string>>

/** A request with its query and its body. */
export interface Call {
  request: IncomingMessage
  query: Query
  /** The record in its body, for routes that name members. */
  body: Record<string, any>
}

/** Condition for a value: a list of those allowed, or a test that it passes. */
type Wanted = readonly unknown[] | ((value: unknown) => boolean)
export type Wants = Readonly<Record<string, Wanted>>

/** Answers the data of a reply, or whether the machine has taken what came; bytes go out as they are. */
type Answer = (call: Call) => unknown

/** Requests without these parameters or members are refused. */
interface StrictRoute {
  query?: Wants
  body?: Wants
  answer: Answer
}
export type Route = Answer | StrictRoute
export type Routes = Readonly<Record<string, Route>>

export const isText = (value: unknown) => typeof value === 'string' && value !== ''
/** In a query, digits are a text. */
export const isNumber = (value: unknown) =>
  typeof value === 'number' || (isText(value) && Number.isFinite(Number(value)))
/** Machines know the words of programs. */
export const isCommand = (value: unknown) => /^[GM]\d/.test(String(value))
export const isRecord = (value: unknown) => typeof value === 'object' && value !== null && !Array.isArray(value)

const meetsWants = (wants: Wants, valueOf: (name: string) => unknown) =>
  Object.entries(wants).every(([name, wanted]) => {
    const value = valueOf(name)
    return typeof wanted === 'function' ? wanted(value) : wanted.includes(value)
  })

async function readRecord(request: IncomingMessage): Promise<Record<string, any>> {
  const record: unknown = JSON.parse((await readText(request)) || '{}')
  if (!isRecord(record)) throw new Error('the body is no record')
  return record as Record<string, any>
}

/** Refuses what lacks something that the route wants. */
async function obeyRequest(route: Route, request: IncomingMessage, query: Query): Promise<unknown> {
  if (typeof route === 'function') return route({ request, query, body: {} })
  if (!meetsWants(route.query ?? {}, (name) => query[name])) return false
  const body = route.body ? await readRecord(request) : {}
  return meetsWants(route.body ?? {}, (name) => body[name]) && route.answer({ request, query, body })
}

/** An answer for which the machine has a number of its own. */
export class Refusal {
  constructor(
    readonly code: number,
    readonly message: string,
  ) {}
}

/** The larger machines put what they answer into an envelope. */
function inEnvelope(data: unknown): object {
  if (data === false) return { code: 1, message: 'refused' }
  if (data instanceof Refusal) return { ...data }
  return { code: 0, data: data === true ? {} : (data ?? {}) }
}

/** The answer of machines that say it bare. */
export const bareAnswer = (data: unknown): object | string =>
  typeof data === 'string' ? data : typeof data === 'object' && data ? data : { result: data === false ? 'fail' : 'ok' }

/** Answers requests by method and path. */
export const answerRoutes = (routes: Routes, pack: (data: unknown) => object | string = inEnvelope) =>
  httpHandler(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const route = `${request.method} ${pathname}`
    if (!Object.hasOwn(routes, route)) return sendAnswer(response, 404, 'invalid request')
    const data = await obeyRequest(routes[route], request, Object.fromEntries(searchParams))
    if (data instanceof Uint8Array) return response.writeHead(200).end(data)
    sendAnswer(response, 200, pack(data))
  })
