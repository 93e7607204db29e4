import { join } from 'node:path'
import type { Page } from 'playwright-core'

/**
 * Pictures for whoever wants to look at a test's road: SHOTS names a folder for them, SHOTS_IN may name languages in
 * which each screen is shown, such as "de,uk".
 */
export function createShots(name: string, page: () => Page) {
  const { SHOTS, SHOTS_IN = '' } = process.env
  const languages = SHOTS_IN.split(',').filter(Boolean)
  /** The page may have begun anew. */
  const speak = async (language: string) => {
    await page().waitForFunction(() => globalThis.DE?.localization?.i18n)
    await page().evaluate(async (code) => {
      const { localization } = DE
      if (await localization.updateLocal(code)) return
      // A language that only the system can choose.
      localization.i18n!.global.setLocaleMessage(code, await localization.getLocalMessages(code))
      localization.setHtmlLang(code)
    }, language)
  }
  let count = 0

  return async function shot(what: string): Promise<void> {
    if (!SHOTS) return
    const number = String(++count).padStart(2, '0')
    const take = async (language: string) => {
      await page().waitForTimeout(600)
      await page().screenshot({ path: join(SHOTS, `${[name, language, number, what].filter(Boolean).join('-')}.png`) })
    }
    if (!languages.length) return take('')
    for (const language of languages) {
      await speak(language)
      await take(language)
    }
    await speak('en-US')
  }
}
