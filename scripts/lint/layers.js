import { dirname, resolve } from 'node:path'
import { projectPath } from './project-path.js'

// What each folder may import. A name covers everything below it; the longest match decides.
const above = ['common', 'geometry', 'workers', 'l10n', 'kit', 'canvas', 'extension-framework', 'app']
const canvas = ['common', 'geometry', 'workers', 'canvas/renderer']
const MAY_IMPORT = {
  'src/common': [],
  'src/geometry': ['common'],
  'src/workers': ['common', 'geometry'],
  'src/l10n': ['common'],
  'src/canvas/renderer': ['common', 'geometry'],
  'src/canvas/scene': canvas,
  'src/canvas/core': [...canvas, 'canvas/scene'],
  'src/canvas/tools': [...canvas, 'canvas/scene', 'canvas/core'],
  'src/canvas': [...canvas, 'canvas'],
  'src/kit/base': ['common'],
  'src/kit/components': ['common', 'kit/base'],
  'src/kit': ['common', 'kit'],
  'src/extension-framework': ['common', 'geometry', 'kit', 'app/view-model'],
  'src/app': ['common', 'geometry', 'workers', 'l10n', 'kit'],
  'src/project': above,
  'src/processing': above,
  'src/device': above,
  'src/pages': [...above, 'project', 'processing', 'device'],
  'src/start': [...above, 'project', 'processing', 'device', 'pages'],
  'src/exts': ['common', 'kit', 'extension-framework', 'exts'],
  host: ['common', 'geometry', 'workers/algorithms'],
  // The simulated cloud finds like pieces as the kit does.
  machines: ['common', 'geometry', 'workers/algorithms/like-pieces'],
}

// Packages that only some folders may touch.
const PACKAGES = [
  { name: /^vant(\/|$)/, only: ['src/kit'], why: 'the control library is wrapped by the kit' },
  { name: /^pixi/, only: ['src/canvas'], why: 'the renderer is reached through the canvas' },
  {
    name: /^three(\/|$)/,
    only: ['src/kit/stage', 'src/processing/preview', 'src/extension-framework/surface/preview'],
    why: 'the 3-D library loads with the previews only',
  },
  { name: /^node:/, not: ['src'], why: 'the page has no Node' },
  {
    name: /^(vue-router|pinia|vue-i18n)$/,
    not: ['src/exts', 'src/extension-framework', 'src/kit', 'src/common', 'src/geometry', 'src/canvas'],
    why: 'a second copy in an extension package would answer nothing',
  },
]

// This file ties the parts together by their types alone.
const TYPE_HUB = 'src/extension-framework/machine/app.ts'

const inside = (path, folder) => path === folder || path.startsWith(folder + '/')
const named = {
  '@lathmere/common': 'src/common/index',
  '@lathmere/kit': 'src/kit/index',
  '@lathmere/framework': 'src/extension-framework/index',
}

function targetOf(source, file) {
  if (source.startsWith('@/')) return 'src/' + source.slice(2)
  if (source in named) return named[source]
  if (source.startsWith('.')) return projectPath(resolve(dirname(file), source))
  return null
}

export const layers = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = context.filename
    const from = projectPath(file)
    const isTest = /(\.test|\/test-[\w-]+)\.ts$/.test(from)
    const home = Object.keys(MAY_IMPORT)
      .filter((folder) => inside(from, folder))
      .sort((a, b) => b.length - a.length)[0]
    const allowed = home && [home, ...MAY_IMPORT[home].map((folder) => 'src/' + folder)]

    function check(node, typeOnly) {
      const source = node.source?.value
      if (typeof source !== 'string') return
      for (const rule of PACKAGES) {
        // Types are gone when the page runs.
        if (!rule.name.test(source) || isTest || (typeOnly && rule.not)) continue
        const refused = rule.only
          ? inside(from, 'src') && !rule.only.some((folder) => inside(from, folder))
          : rule.not.some((folder) => inside(from, folder))
        if (refused) context.report({ node, message: `'${source}' may not be imported here: ${rule.why}.` })
      }
      if (!allowed || isTest || (typeOnly && from === TYPE_HUB)) return
      const target = targetOf(source.split('?')[0], file)
      if (target && !allowed.some((folder) => inside(target, folder)))
        context.report({ node, message: `${home} may not import ${target}.` })
    }
    return {
      ImportDeclaration: (node) => check(node, node.importKind === 'type'),
      ExportNamedDeclaration: (node) => check(node, node.exportKind === 'type'),
      ExportAllDeclaration: (node) => check(node, node.exportKind === 'type'),
      ImportExpression: (node) => check(node, false),
    }
  },
}
