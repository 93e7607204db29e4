/*
 * Makes pictures, drawings and manifests in a temporary folder, has worker processes turn them
 * into G-code and prints the time or memory that this takes beside a target. The measures build on
 * one another: later ones read programs, layers and a surface file that earlier jobs left in the
 * folder, so their order matters. Test noise comes from one generator with shared state, so the
 * order of the picture calls also decides what the files contain. At the end the processes are
 * closed before their folder is removed.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { KitProcesses } from '../host/kit/processes'
import { replayProgram } from '../machines/motion/replay'
import { TK_FAMILY } from '../machines/tk/family'
import { mostKitMemory, measure, medianTime, kitMemory } from './runner'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-bench-'))
/**
 * The worker script is taken from built output, `dist` or the folder that LATHMERE_DIST names,
 * resolved against the current directory. It has to be built before this runs.
 */
const processes = new KitProcesses(resolve(process.env.LATHMERE_DIST ?? 'dist', 'node/kit-worker.js'))

let state = 1
/**
 * A linear congruential generator with a fixed start, so that every run works on the same data.
 * `>>> 0` keeps the low 32 bits as an unsigned number, and the product stays below 2 ** 53, so no
 * digits are lost. From state 1 comes 1015568748, which gives about 0.236. The result is at least
 * 0 and below 1.
 */
function random(): number {
  state = (state * 1664525 + 1013904223) >>> 0
  return state / 2 ** 32
}

/**
 * Fills a square, row by row, with one byte per pixel. Storing in a Uint8Array drops fractions and
 * wraps at 256, so `grey` should stay from 0 to below 256 where a wrap isn't wanted.
 */
async function photo(name: string, size: number, grey: (x: number, y: number) => number) {
  const pixels = new Uint8Array(size * size)
  for (let y = 0, i = 0; y < size; y++) for (let x = 0; x < size; x++) pixels[i++] = grey(x, y)
  await sharp(pixels, { raw: { width: size, height: size, channels: 1 }, limitInputPixels: false })
    .png({ compressionLevel: 3 })
    .toFile(join(folder, name))
}

/**
 * Ten pixels go to a millimetre: 2000 pixels give a width of 200.
 */
const picture = (name: string, size: number, bitmapMode: string) => ({
  id: name,
  filename: name,
  type: 'bitmap',
  bitmapMode,
  power: 500,
  speed: 12_000,
  repeat: 1,
  overDist: 4,
  x: 20,
  y: 20,
  cWidth: size / 10,
  cHeight: size / 10,
  bitmapScanMode: 'zMode',
  head: '# blockConfig={"powerFactor":0.5,"power":[0,500],"isVector":false}\n',
})

/** Writes the job's manifest and gives the function that makes its program. */
function job(name: string, elements: object, tool?: { routine: string; toolType?: number }, params: object = {}) {
  // The manifest is written here, once, and not in the function that is returned, so timing that
  // function leaves the writing out. Each run of it overwrites the same `name.txt`, which later
  // measures read.
  const manifestName = `${name}.json`
  // One element or a list of them is accepted: `flat` leaves a plain list in both cases.
  writeFileSync(join(folder, manifestName), JSON.stringify({ head: '', tail: '', params, elements: [elements].flat() }))
  const request = { inputDir: folder, outputFile: join(folder, `${name}.txt`), manifestName, ...tool }
  return () => processes.run('generateGcode', request)
}

/** Seconds that a simulated machine takes for a program. */
function machineTime(program: string) {
  // The replay starts with these three lines, so the simulated machine has its settings before the
  // program's first move. Latin-1 maps each byte to one character.
  const text = `M17 S1\nM205 X500 Y500\nM207 S1\n${readFileSync(program, 'latin1')}`
  return replayProgram(text, { family: TK_FAMILY, area: { width: 500, height: 500 } }).seconds
}

try {
  // The sum reaches 3998, shifted 249, and the noise adds less than 5, so the brightest pixel is
  // 253 and nothing wraps.
  await photo('photo.png', 2000, (x, y) => ((x + y) >> 4) + random() * 5)
  await photo('dots.png', 2000, () => (random() < 0.4 ? 0 : 255))
  await photo('large.png', 8000, (x, y) => ((x >> 2) ^ (y >> 3)) & 255)
  const letters = Array.from({ length: 20_000 }, () => {
    const x = random() * 380
    const y = random() * 380
    return `M${x} ${y}c1 -2 3 -2 4 0c0 2 -1 3 -2 3c-1 0 -2 -1 -2 -3z`
  })
  writeFileSync(join(folder, 'letters.svg'), `<svg><path fill="none" d="${letters.join('')}"/></svg>`)
  const lines = { id: 'l', filename: 'letters.svg', type: 'Vector', power: 500, speed: 3000, head: '' }

  // A bump that is 0 along the edges of a 120 x 120 square and 15 high in its middle, at 60, 60.
  const hill = (x: number, y: number) => 15 * Math.sin((Math.PI * x) / 120) * Math.sin((Math.PI * y) / 120)
  // 13 x 13 points, 10 apart. Their places run from 10 to 130, while the height is worked out from
  // 0 to 120, so the bump moves along with the grid.
  const measured = Array.from({ length: 13 }, (_, i) =>
    Array.from({ length: 13 }, (_, j) => ({ x: 10 + 10 * i, y: 10 + 10 * j, z: hill(10 * i, 10 * j) })),
  )
  const surface = { measureJson: JSON.stringify(measured), divX: 60, divY: 60, tension: 0.3 }
  // The `bent` job names this file in its `surfacePath`, so it must be there before that job runs.
  writeFileSync(join(folder, 'surface.txt'), await processes.run('surfaceGrid', surface))
  await photo('bent.png', 1000, (x, y) => ((x + y) >> 3) + random() * 5)
  const bent = picture('bent.png', 1000, 'grayscale')

  const greyPhoto = job('photo', picture('photo.png', 2000, 'grayscale'))
  // Watches this process, not the workers, from here until `disable`. The jobs run elsewhere, so a
  // long delay means that the host's own thread was blocked, for instance by passing on a result.
  const delay = monitorEventLoopDelay({ resolution: 5 })
  delay.enable()
  await measure('2000 x 2000 photo to G-code: memory', 'MB', 300, () => mostKitMemory(greyPhoto))
  await measure('2000 x 2000 photo to G-code', 'ms', 2000, () => medianTime(greyPhoto, 3, 1))
  await measure('2000 x 2000 dithered photo to G-code', 'ms', 2000, () =>
    medianTime(job('dots', picture('dots.png', 2000, 'Floyd')), 3, 1),
  )
  await measure('20,000 contours to G-code, inner ones first', 'ms', 250, () =>
    medianTime(job('letters', { ...lines, planningMode: 'InsideFirst' }), 3, 1),
  )
  writeFileSync(join(folder, 'pieces.svg'), `<svg><path fill="none" d="${letters.slice(0, 5000).join('')}"/></svg>`)
  const knife = { angleOffset: 3.1, closeOffset: 1, angleThreshold: 10, cutPressure: 26, empty_Z: 20 }
  const pieces = { ...lines, filename: 'pieces.svg', head: '# blockConfig={"isVector":true}\nG0 F3000\n', ...knife }
  await measure('5,000 contours cut by a turned knife to G-code', 'ms', 1000, () =>
    medianTime(job('pieces', pieces, { routine: 'NL2GenGCodeSync', toolType: 1 }), 3, 1),
  )
  await measure('100 x 100 mm photo on a surface to G-code', 'ms', 5000, () =>
    medianTime(job('bent', bent, { routine: 'genCurveGcodeSync' }, { surfacePath: 'surface.txt', z_base: 25 }), 3, 1),
  )
  delay.disable()
  // The histogram counts in nanoseconds, hence the division by 1e6.
  await measure('longest pause of the host meanwhile', 'ms', 50, () => delay.max / 1e6)
  await measure('8000 x 8000 picture to G-code: memory', 'MB', 300, () =>
    mostKitMemory(job('large', picture('large.png', 8000, 'grayscale'))),
  )
  const layers = 256
  // The slices land in the folder as `layer-1.png` to `layer-256.png`, the names under which the
  // relief job looks for them. Slicing therefore has to come first.
  const slices = { picture: join(folder, 'bent.png'), folder, id: 'layer', count: layers }
  await measure('1000 x 1000 pixels into 256 layers', 'ms', 5000, () =>
    medianTime(() => processes.run('slicePicture', slices), 3, 1),
  )
  // Each layer turns its direction by another 15 degrees: the first has 15, the 24th 0 and the
  // 25th 15 again.
  const relief = job(
    'relief',
    Array.from({ length: layers }, (_, i) => ({
      ...picture(`layer-${i + 1}.png`, 1000, 'grayscale'),
      layer_id: 2,
      merge_id: i + 1,
      processDirection: { direct: 'leftToRight', angle: (15 * (i + 1)) % 360 },
    })),
  )
  // Set while the memory of the same run is being watched, so that this long job needn't run
  // twice. The measure after it just prints the number.
  let reliefTime = 0
  await measure('program of those layers: memory', 'MB', 300, () =>
    mostKitMemory(async () => {
      const started = performance.now()
      await relief()
      reliefTime = (performance.now() - started) / 1000
    }),
  )
  await measure('program of those layers', 's', 60, () => reliefTime)
  writeFileSync(
    join(folder, 'shapes.json'),
    JSON.stringify([
      {
        shapes:
          `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400" width="8000" height="8000">` +
          `<path fill="#000" d="${letters.slice(0, 3000).join('')}"/></svg>`,
      },
    ]),
  )
  await measure('8000 x 8000 picture of filled shapes: memory', 'MB', 300, () =>
    mostKitMemory(() => processes.run('svgListToPng', join(folder, 'shapes.json'), folder)),
  )
  // The job gets 150 ms to be well under way. Its rejection is caught as soon as it starts, since
  // cancelling may make it fail before anything awaits it. The time covers both the cancelling and
  // the job's promise settling, and the third of five sorted times is the median.
  await measure('ending a running job', 'ms', 100, async () => {
    const times: number[] = []
    for (let i = 0; i < 5; i++) {
      const running = greyPhoto().catch(() => 0)
      await wait(150)
      const started = performance.now()
      await processes.cancel('generateGcode')
      await running
      times.push(performance.now() - started)
    }
    return times.sort((a, b) => a - b)[2]
  })
  // A new process takes more with each of its first jobs, until its code is compiled.
  for (let i = 0; i < 5; i++) await greyPhoto()
  // Compares the memory after ten jobs with that before them. A negative result is possible, and
  // keeps the target.
  await measure('ten jobs in a row: memory kept', 'MB', 30, async () => {
    const before = kitMemory()
    for (let i = 0; i < 10; i++) await greyPhoto()
    return kitMemory() - before
  })
  // Reads the programs that the jobs of these names left. `photo.txt` was written anew by the full
  // runs after the cancelled ones, so no half-written program is compared.
  for (const name of ['photo', 'letters', 'pieces', 'bent'])
    await measure(`estimated time against a machine's clock: ${name}`, '%', 5, async () => {
      const program = join(folder, `${name}.txt`)
      // The difference in percent, whichever way it goes: an estimate of 103 s against 100 s on
      // the simulated machine gives 3, and so does one of 97 s.
      return Math.abs((await processes.run('estimateTime', program)) / machineTime(program) - 1) * 100
    })
  await measure('time of a 55 MB program estimated', 'ms', 1000, () =>
    medianTime(() => processes.run('estimateTime', join(folder, 'photo.txt')), 3, 1),
  )
} finally {
  await processes.close()
  rmSync(folder, { recursive: true, force: true })
}
