import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import otherNames from './other-names.json'

const drawings = readdirSync('src/kit/icons').map((file) => file.replace('.svg', ''))
const icons = new Set([...drawings, ...Object.values(otherNames).flat()])

/** What is called "icon" there names something else: the state that a job's picture shows, or another property. */
const OTHERS = ['pages/materials/custom/TestProgress.vue', 'kit/components/dialog/tip-modal-options.ts']

const ATTRIBUTES = [
  /<(?:svg-icon|vrk-icon|(?:Svg)?Icon)\b(?:=>|[^>])*?\sname="([\w-]+)"/g,
  /\s(?:[a-z]+-)?icon(?:-[a-z]+)?="([\w-]+)"/g,
]
const EXPRESSIONS = [
  /<(?:svg-icon|vrk-icon|(?:Svg)?Icon)\b(?:=>|[^>])*?\s:name="([^"`]+)"/g,
  /\s:(?:[a-z]+-)?icon(?:-[a-z]+)?="([^"`]+)"/g,
  /\b(?:\w+I|i)con(?:Name)?: ([^\n,}`]+)/g,
]
/** A text that an expression answers, not one with which it compares something. */
const ANSWER = /(?:^|[?:|] )'([\w-]+)'/g

/** Everywhere with the same slashes. */
const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'))

const findAll = (patterns: RegExp[], text: string): string[] =>
  patterns.flatMap((pattern) => [...text.matchAll(pattern)].map(([, found]) => found))

test('every icon that the code names is there', () => {
  const sources = files.filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file) && !OTHERS.includes(file))
  const missing = sources.flatMap((file) => {
    const source = readFileSync(`src/${file}`, 'utf8')
    const answers = findAll(EXPRESSIONS, source).flatMap((expression) => findAll([ANSWER], expression))
    return [...findAll(ATTRIBUTES, source), ...answers]
      .filter((name) => !icons.has(name))
      .map((name) => `${file}: ${name}`)
  })
  expect(missing).toEqual([])
})
