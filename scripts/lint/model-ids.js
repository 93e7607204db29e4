import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { projectPath } from './project-path.js'

// Only the models themselves know what they are called: all else asks their traits, their record or their driver.
const table = JSON.parse(readFileSync(resolve(import.meta.dirname, '../../src/exts/table.json'), 'utf8'))
const MODELS = new Set(table.flatMap(({ extId, alias = [] }) => [extId, ...alias]))
/** Names of the products in the cloud. */
const PRODUCT = /^(QBT|KTW\d|PVX1|PDX1|PWX2|RW527|HVX1|YP209)$/

const KNOWS_MODELS = ['src/exts/', 'src/common/models.ts']

export const modelIds = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = projectPath(context.filename)
    const isFree = KNOWS_MODELS.some((known) => file.startsWith(known))
    if (!file.startsWith('src/') || /\.test\.ts$/.test(file) || isFree) return {}
    const report = (node, name) =>
      context.report({ node, message: `'${name}' is one model: ask its traits, its record or its driver instead.` })
    return {
      Literal: (node) => (MODELS.has(node.value) || PRODUCT.test(node.value)) && report(node, node.value),
    }
  },
}
