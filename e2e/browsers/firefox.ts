import puppeteer from 'puppeteer-core'
import { findFirefox } from '../../scripts/lib/other-browsers.mjs'
import type { Remote } from './remote'

export async function openFirefox(): Promise<Remote> {
  const browser = await puppeteer.launch({
    browser: 'firefox',
    executablePath: findFirefox(),
    extraPrefsFirefox: {
      'ui.prefersReducedMotion': 1,
      'intl.accept_languages': 'en-US',
      // It ignores taps right after a page was opened, which may be long on a busy computer.
      'dom.input_events.security.minNumTicks': 0,
      'dom.input_events.security.minTimeElapsedInMS': 0,
    },
  })
  const page = await browser.newPage()
  await page.setViewport({ width: 390, height: 844 })
  return {
    open: (url) => page.goto(url),
    ask: (question, ...args) => page.evaluate(question as (...list: unknown[]) => unknown, ...args) as never,
    // On a busy computer a touch may last so long that it is no tap.
    tapAt: (x, y) => page.mouse.click(x, y),
    // The page may use it up; then there is no navigation to wait for.
    pressBack: () => page.goBack({ timeout: 1000 }).catch(() => undefined),
    close: () => browser.close(),
  }
}
