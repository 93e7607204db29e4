import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'

// A key that is put together at run time is found by no search, and nobody notices that its text is missing.
const tables = resolve(import.meta.dirname, '../../src/l10n/tables')
const FIRST_WORDS = readdirSync(tables).flatMap((folder) =>
  Object.keys(JSON.parse(readFileSync(resolve(tables, folder, 'en-US.json'), 'utf8'))),
)
const KEY_START = new RegExp(`^(?:${FIRST_WORDS.join('|')})\\.(?:[\\w-]+\\.)*[\\w-]*$`)

const message = 'Write the whole key of the text. Where a name leads to it, look it up in a table of whole keys.'

export const wholeKeys = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const check = (node, start) => KEY_START.test(start) && context.report({ node, message })
    const visitor = {
      TemplateLiteral: (node) => node.expressions.length && check(node, node.quasis[0].value.cooked),
      BinaryExpression: ({ operator, left }) =>
        operator === '+' && check(left, left.quasis ? left.quasis[0].value.cooked : left.value),
    }
    return context.sourceCode.parserServices.defineTemplateBodyVisitor?.(visitor, visitor) ?? visitor
  },
}
