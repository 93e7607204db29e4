export type AnalyticsProperties = Record<string, unknown>

/** The analytics client that a page may bring with it, as a global. Without one nothing is recorded. */
interface AnalyticsClient {
  initialise(settings: {
    project: string
    log: boolean
    singlePage: boolean
    useClientTime: boolean
    transport: 'http'
    clickMap: boolean
    scrollMap: boolean
  }): void
  registerPage(properties: AnalyticsProperties): void
  trackPageViews(): void
  track(name: string, properties?: AnalyticsProperties): void
  bind(identity: string, value: string): void
  login(identity: string, id: string): void
  logout(): void
}

export function getAnalyticsClient(): AnalyticsClient | undefined {
  return (globalThis as any).lathmereAnalytics
}

/** Runs before the application's own scripts report anything. */
export function startAnalytics(version: string): void {
  const client = getAnalyticsClient()
  if (!client) return
  const isTest = !!localStorage.getItem('testEnv')
  client.initialise({
    project: isTest ? 'lmrtest' : 'lmrproduction',
    log: isTest,
    singlePage: true,
    useClientTime: true,
    transport: 'http',
    clickMap: false,
    scrollMap: true,
  })
  client.registerPage({ platform_type: 'Mobile', lmr_version: version || '2.2.0' })
  client.trackPageViews()
}
