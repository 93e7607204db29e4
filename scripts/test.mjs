// `npm test`: everything, on any machine. The last line says how many tests passed and failed.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { installChromium } from './lib/chromium.mjs'
import { install, root } from './lib/install.mjs'
import './lib/wake-readers.mjs'

process.env.CI ??= '1'
install()
installChromium()

const reports = mkdtempSync(join(tmpdir(), 'lathmere-test-'))
const node = (program, ...options) => [process.execPath, resolve(root, program), ...options]
const vitest = (name, ...options) =>
  node(
    'node_modules/vitest/vitest.mjs',
    'run',
    ...options,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${join(reports, name)}`,
  )

/** Runs a step, and ends with true when it went well. Its output comes as one piece, since steps run side by side. */
function run(title, [program, ...options]) {
  return new Promise((done) => {
    const started = Date.now()
    const child = spawn(program, options, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (text) => {
        output += text
      })
    child.on('close', (status, signal) => {
      const seconds = Math.round((Date.now() - started) / 1000)
      const isGood = status === 0
      console.log(`${isGood ? '✓' : '✗'} ${title} (${seconds} s${signal ? `, ended by ${signal}` : ''})`)
      if (!isGood) console.log(output)
      done(isGood)
    })
  })
}

/** A run that ends badly without a failed test, as when a file cannot be loaded, counts as one failure. */
function countTests(name, isGood) {
  let counts = { numPassedTests: 0, numFailedTests: 0 }
  try {
    counts = JSON.parse(readFileSync(join(reports, name), 'utf8'))
  } catch {
    isGood = false
  }
  return { passed: counts.numPassedTests, failed: Math.max(counts.numFailedTests, isGood ? 0 : 1) }
}

/** Types, lint and build count as one test each. */
const countStep = (isGood) => ({ passed: Number(isGood), failed: Number(!isGood) })

async function runBrowserTests() {
  const isBuilt = await run('build', node('scripts/build.mjs'))
  if (!isBuilt) return [countStep(false)]
  const isGood = await run('browser tests', vitest('browser.json', '-c', 'vitest.e2e.config.ts'))
  return [countStep(true), countTests('browser.json', isGood)]
}

async function runChecks() {
  const checks = await Promise.all([
    run('types', node('node_modules/vue-tsc/bin/vue-tsc.js', '--noEmit')),
    run('lint', node('node_modules/eslint/bin/eslint.js', '.')),
  ])
  const isGood = await run('unit tests', vitest('unit.json'))
  return [...checks.map(countStep), countTests('unit.json', isGood)]
}

// Unit tests wait for one process that translates their modules, and for machines: alone they leave most cores idle.
const counts = (await Promise.all([runChecks(), runBrowserTests()])).flat()
rmSync(reports, { recursive: true, force: true })

const sum = (key) => counts.reduce((total, count) => total + count[key], 0)
process.exitCode = sum('failed') ? 1 : 0
console.log(`${sum('passed')} passed, ${sum('failed')} failed`)
