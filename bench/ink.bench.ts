/*
 * Times the making of ink print data and its program from a noisy colour picture, then compares
 * the estimated printing time with a simulated machine. All steps meet in one temporary folder:
 * the page, its manifest, the print data and the program. The last measure reads what the last
 * timed run left there.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import sharp from 'sharp'
import { KitProcesses } from '../host/kit/processes'
import { printWord } from '../machines/motion/ink-head'
import { replayProgram } from '../machines/motion/replay'
import { mostKitMemory, measure, medianTime } from './runner'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-bench-'))
const processes = new KitProcesses(resolve(process.env.LATHMERE_DIST ?? 'dist', 'node/kit-worker.js'))

try {
  const size = 250
  // Ten pixels to a millimetre of the 250 mm page.
  const pixels = 2500
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  await sharp({ create: { width: pixels, height: pixels, channels: 3, background: '#888', noise } })
    .png({ compressionLevel: 1 })
    .toFile(join(folder, 'page.png'))
  const page = {
    id: 'p',
    filename: 'page.png',
    type: 'bitmap',
    speed: 14_400,
    cWidth: size,
    cHeight: size,
    F0: 14_400,
    start_x: 0,
    start_y: size - 3.615,
    pieces_h: 3.615,
    z_num: 5,
    retract_height: 3,
    F3: 8400,
    F4: 8400,
    widthDpi: 635,
    destWidthPixel: 6257,
    destHeightPixel: 11_870,
    passNum: 4,
    weave: true,
    colorDensity: 60,
  }
  const job = { inputDir: folder, manifestName: 'page.json' }
  writeFileSync(join(folder, job.manifestName), JSON.stringify({ head: '', tail: '', elements: [page] }))
  const outputFile = join(folder, 'print_gcode.txt')
  // Two jobs from the same manifest, one after the other: first the print data, then the program.
  // Timing this covers both.
  async function print() {
    await processes.run('writePrintData', { ...job, outputDir: folder })
    await processes.run('generateGcode', { ...job, outputFile, routine: 'inkJetGCodeSync' })
  }

  await measure('250 x 250 mm in colour to print data: memory', 'MB', 300, () => mostKitMemory(print))
  // No warm-up runs, since the memory measure before has already run `print` once.
  await measure('250 x 250 mm in colour to print data and program', 'ms', 10_000, () => medianTime(print, 3, 0))
  await measure("estimated time against a machine's clock: ink", '%', 5, async () => {
    const { seconds } = replayProgram(readFileSync(outputFile, 'utf8'), {
      family: { words: { M450: printWord() } },
      // Whatever file the program asks for by name is looked up in the folder to which the print
      // data was written.
      files: (name) => readFileSync(join(folder, name)),
      area: { width: 300, height: 300 },
    })
    return Math.abs((await processes.run('estimateTime', outputFile)) / seconds - 1) * 100
  })
} finally {
  await processes.close()
  rmSync(folder, { recursive: true, force: true })
}
