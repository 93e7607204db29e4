import { relative, resolve } from 'node:path'

// Only the models themselves know what they are called: all else asks their traits, their record or their driver.
const MODEL = /^(TK[1-3]|VR[13]|QX40\d|NL[13]|HW[1-3]|BZ1)$/
/** Names of the products in the cloud. */
const PRODUCT = /^(QBT|KTW\d|PVX1|PDX1|PWX2|RW527|HVX1|YP209)$/

const KNOWS_MODELS = ['src/exts/', 'src/common/models.ts']

const root = resolve(import.meta.dirname, '../..')

export const modelIds = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = relative(root, context.filename)
    const isFree = KNOWS_MODELS.some((known) => file.startsWith(known))
    if (!file.startsWith('src/') || /\.test\.ts$/.test(file) || isFree) return {}
    const report = (node, name) =>
      context.report({ node, message: `'${name}' is one model: ask its traits, its record or its driver instead.` })
    return {
      Literal: (node) => (MODEL.test(node.value) || PRODUCT.test(node.value)) && report(node, node.value),
    }
  },
}
