import { expect, test } from 'vitest'
import { createI18n } from 'vue-i18n'
import { loadAppMessages, loadL10nMessages, mergeMessages, type MessageTree } from './message-tables'

const sources = import.meta.glob<string>(['/src/**/*.{ts,vue}', '!/src/**/*.test.ts', '!/src/kit/gallery/**'], {
  query: '?raw',
  import: 'default',
  eager: true,
})
// Looks like a message key, but only names where a message goes.
const NOT_TEXTS = ['device.status.editor_page', 'preview.png', 'preview.jpg']

/** The list of languages, and a table that no language uses any more. */
const NO_LANGUAGES = ['package', 'Chinese Simplified']

/** Bound to an expression: `:id="device.id"` reads a value, `@click="editor.fit"` names a handler. */
const BOUND_VALUE = /\s(?::|@|v-)[\w.:-]+="[\w.]+"/g

const textsOf = (tree: MessageTree, path = ''): [key: string, text: string][] =>
  Object.entries(tree).flatMap(([name, value]) =>
    typeof value === 'string' ? [[path + name, value]] : textsOf(value, `${path}${name}.`),
  )

const load = async (language: string) =>
  mergeMessages(await loadAppMessages(language), await loadL10nMessages(language))

const english = await load('en-US')
const chinese = await load('zh-CN')

test('every message key in the code has a text', () => {
  const texts = new Map(textsOf(english))
  // An alarm's key stands for the texts below it.
  const hasText = (key: string) => texts.has(key) || (texts.has(`${key}.title`) && texts.has(`${key}.content`))
  // What is translated at once is a key, whatever it begins with.
  const key = new RegExp(
    `(?:translate|\\$t)\\('([^']+)'|(['"\`])((?:${Object.keys(english).join('|')})(?:\\.[\\w-]+)+)\\2`,
    'g',
  )
  const missing = Object.entries(sources).flatMap(([file, source]) =>
    [...source.replace(BOUND_VALUE, '').matchAll(key)]
      .map(([, called, , named]) => called ?? named)
      .filter((name) => !hasText(name) && !NOT_TEXTS.includes(name))
      .map((name) => `${file}: ${name}`),
  )
  expect(missing).toEqual([])
})

const valuesOf = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort()

test('Chinese has a text for every English one', () => {
  const keysOf = (tree: MessageTree) =>
    textsOf(tree)
      .map(([key]) => key)
      .sort()
  expect(keysOf(chinese)).toEqual(keysOf(english))
})

const languages = Object.keys(import.meta.glob('./tables/shared/*.json')).map((path) => /([^/]+)\.json$/.exec(path)![1])

test.each(languages.filter((name) => !NO_LANGUAGES.includes(name)))(
  'the translator shows every %s text as it is written, with the values of the English one',
  async (locale) => {
    const messages = await load(locale)
    const i18n = createI18n<false>({ legacy: false, locale, messages: { [locale]: messages } as never })
    const t = i18n.global.t as unknown as (key: string, values: object) => string
    const originals = new Map(textsOf(english))
    const altered = textsOf(messages).filter(([key, text]) => {
      const names = valuesOf(text)
      const isShown = t(key, Object.fromEntries(names.map((name) => [name.slice(1, -1), name]))) === text
      return !isShown || `${names}` !== `${valuesOf(originals.get(key) ?? '{no such key}')}`
    })
    expect(altered).toEqual([])
  },
)
