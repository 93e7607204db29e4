import type { Tk } from '../info'

/** A short message; the next one with the same id takes its place. */
export function showTip({ app }: Tk, key: string, uniqueId: string): void {
  app.show({ key, options: { uniqueId, icon: 'info' } })
}
