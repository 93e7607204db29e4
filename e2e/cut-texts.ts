import { appendFileSync, readFileSync } from 'node:fs'
import type { BrowserContext } from 'playwright-core'

type Tree = { [key: string]: string | Tree }

/**
 * Finds texts that are cut or broken in other languages, on a narrow phone: CUT_TEXTS names them, such as "de,uk",
 * CUT_TEXTS_TO the file for the findings. Whenever a page comes to rest, its English texts are replaced, measured and
 * put back within one step, so that the test doesn't notice.
 */
export async function watchCutTexts(context: BrowserContext): Promise<void> {
  const { CUT_TEXTS, CUT_TEXTS_TO = 'cut-texts.txt' } = process.env
  if (!CUT_TEXTS) return
  await context.exposeBinding('reportCutText', (_, line: string) => appendFileSync(CUT_TEXTS_TO, `${line}\n`))
  const tables = Object.fromEntries(CUT_TEXTS.split(',').map((language) => [language, translations(language)]))
  await context.addInitScript(watch, tables)
}

/** English texts with their longest translation. */
function translations(language: string): [string, string][] {
  const longest = new Map<string, string>()
  const pair = (from: Tree | string | undefined, to: Tree | string | undefined) => {
    if (typeof from === 'string' && typeof to === 'string') {
      const text = from.trim()
      if (text && to.trim().length > (longest.get(text)?.length ?? 0)) longest.set(text, to.trim())
    } else if (typeof from === 'object' && typeof to === 'object')
      for (const [key, value] of Object.entries(from)) pair(value, to[key])
  }
  for (const folder of ['app', 'shared']) pair(table(folder, 'en-US'), table(folder, language))
  return [...longest]
}

function table(folder: string, language: string): Tree | undefined {
  try {
    return JSON.parse(readFileSync(`src/l10n/tables/${folder}/${language}.json`, 'utf8'))
  } catch {
    return undefined
  }
}

function watch(tables: Record<string, [string, string][]>): void {
  const NAMED_VALUE = /\{\w+\}/g
  const translators = Object.entries(tables).map(([language, pairs]) => {
    const whole = new Map(pairs)
    const patterns = pairs
      .filter(([english]) => english.replace(NAMED_VALUE, '').length > 3 && english.search(NAMED_VALUE) >= 0)
      .map(([english, text]) => {
        const names = english.match(NAMED_VALUE)!
        const parts = english.split(NAMED_VALUE).map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
        return { pattern: new RegExp(`^${parts.join('(.+?)')}$`, 's'), names, text }
      })
    const translate = (english: string) => {
      const found = whole.get(english)
      if (found !== undefined) return found
      for (const { pattern, names, text } of patterns) {
        const values = pattern.exec(english)
        if (values) return names.reduce((result, name, i) => result.replace(name, values[i + 1]!), text)
      }
      return undefined
    }
    return { language, translate }
  })

  const texts = () => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    const nodes: Text[] = []
    while (walker.nextNode()) {
      const node = walker.currentNode as Text
      const parent = node.parentElement!
      if (!node.data.trim() || parent.closest('script, style, textarea, [contenteditable]')) continue
      if (parent.checkVisibility({ opacityProperty: true, visibilityProperty: true })) nodes.push(node)
    }
    return nodes
  }

  const range = document.createRange()
  const boxOf = (node: Text) => {
    range.selectNodeContents(node)
    return range.getBoundingClientRect()
  }

  /** What is wrong with a text as it stands. */
  function faultsOf(node: Text): string[] {
    const faults = new Set<string>()
    const text = boxOf(node)
    if (!text.width) return []
    let inBlock = false
    for (let element = node.parentElement; element && element !== document.body; element = element.parentElement) {
      const style = getComputedStyle(element)
      if (style.display === 'inline' || style.display === 'contents') continue
      const box = element.getBoundingClientRect()
      const isWider = text.right > box.right + 1.5 || text.left < box.left - 1.5
      const isHigher = text.bottom > box.bottom + 4 || text.top < box.top - 4
      if (!inBlock && isWider) faults.add('wider than its box')
      inBlock = true
      if (/auto|scroll/.test(style.overflowX + style.overflowY)) break
      if (/hidden|clip/.test(style.overflowX) && isWider) faults.add('cut at the side')
      if (/hidden|clip/.test(style.overflowY) && isHigher) faults.add('cut in height')
      if (element.parentElement === document.body && (text.right > innerWidth + 1 || text.left < -1))
        faults.add('beyond the screen')
    }
    for (const { 0: word, index } of node.data.matchAll(/[\p{Script=Latin}\p{Script=Cyrillic}]{2,}/gu)) {
      range.setStart(node, index)
      range.setEnd(node, index + word.length)
      if (new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size > 1)
        faults.add(`breaks "${word}"`)
    }
    return [...faults]
  }

  const placeOf = (node: Text) => {
    const names: string[] = []
    for (let element = node.parentElement; element && names.length < 4; element = element.parentElement)
      if (element.classList.length) names.unshift([...element.classList].slice(0, 2).join('.'))
    return names.join(' > ')
  }

  const seen = new Set<string>()
  function check() {
    const nodes = texts()
    const originals = nodes.map(({ data }) => data)
    const screen = originals.join('\n')
    if (seen.has(screen)) return
    seen.add(screen)
    const before = nodes.map((node) => faultsOf(node).map((fault) => fault.replace(/".*/, '')))
    for (const { language, translate } of translators) {
      nodes.forEach((node, i) => {
        const translated = translate(originals[i]!.trim())
        if (translated !== undefined) node.data = translated
      })
      nodes.forEach((node, i) => {
        for (const fault of faultsOf(node)) {
          if (before[i]!.includes(fault.replace(/".*/, ''))) continue
          const line = `${language}\t${fault}\t${node.data}\t${originals[i]}\t${placeOf(node)}`.replace(/\n/g, ' ')
          if (seen.has(line)) continue
          seen.add(line)
          void (globalThis as any).reportCutText(`${line}\t${location.hash || location.pathname}`)
        }
      })
      nodes.forEach((node, i) => {
        node.data = originals[i]!
      })
    }
  }

  let waiting: ReturnType<typeof setTimeout> | undefined
  const observer = new MutationObserver(() => {
    clearTimeout(waiting)
    waiting = setTimeout(() => {
      check()
      observer.takeRecords()
    }, 150)
  })
  const start = () => observer.observe(document.body, { subtree: true, childList: true, characterData: true })
  if (document.body) start()
  else addEventListener('DOMContentLoaded', start)
}
