import type { App } from 'vue'

interface ErrorEvent {
  level?: string
  logger?: string
  message?: string
  exception?: { values?: { value?: string }[] }
}

/** The error-reporting client that a page may bring with it, as a global. */
interface ErrorReporter {
  init(options: {
    app: App
    key: string | undefined
    debug: boolean
    trackComponents: boolean
    environment: string
    release: string
    captureConsole: boolean
    tracesSampleRate: number
    profilesSampleRate: number
    ignoreErrors: string[]
    beforeSend(event: ErrorEvent): ErrorEvent | null
  }): void
}

const FORCE_KEY = 'forceErrorReporting'

/** Expected failures, or ones that tell nothing without their surroundings. */
const IGNORED = [
  'SyntaxError',
  'TypeError',
  'worker did destroy',
  'worker is not define',
  'Non-Error promise rejection',
  'Network Error',
  'timeout of',
  'connectExt error',
  'check should update version code',
  '【自定义材料】',
]

function filterErrorEvent(event: ErrorEvent): ErrorEvent | null {
  if (event.logger === 'console' && event.level === 'error') return null
  return event.level === 'fatal' || event.level === 'error' ? event : null
}

export function setupErrorReporting(app: App): void {
  const { MODE, DEV, VITE_ERROR_REPORTING_KEY } = import.meta.env
  const reporter: ErrorReporter | undefined = (globalThis as any).lathmereErrorReporter
  const isProduction = MODE === 'production'
  if (!reporter || !(isProduction || localStorage.getItem(FORCE_KEY) === 'true')) return
  reporter.init({
    app,
    key: VITE_ERROR_REPORTING_KEY,
    debug: DEV,
    trackComponents: DEV,
    environment: MODE,
    release: (globalThis as any).appVersion ?? '0.0.0.0',
    captureConsole: false,
    tracesSampleRate: isProduction ? 0.3 : 1,
    profilesSampleRate: isProduction ? 0.3 : 1,
    ignoreErrors: IGNORED,
    beforeSend: filterErrorEvent,
  })
}
