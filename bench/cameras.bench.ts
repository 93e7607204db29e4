/*
 * Draws test pictures, a simulated bed photo and beds full of tags, and times three jobs of the
 * worker processes on them: correcting the photo, stitching close-ups and finding like pieces.
 * Inputs and results share a temporary folder, which is removed once the processes are closed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import sharp from 'sharp'
import { KitProcesses } from '../host/kit/processes'
import { BedCamera } from '../machines/cameras/bed-camera'
import { Marks } from '../machines/motion/marks'
import { measure, medianTime } from './runner'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-bench-'))
const processes = new KitProcesses(resolve(process.env.LATHMERE_DIST ?? 'dist', 'node/kit-worker.js'))

/** Tags at odd angles on a bed. */
async function pieces(name: string, width: number, height: number) {
  // As many tags as whole 330-pixel cells fit: 2800 x 2000 gives 8 x 6 = 48. A tag's corners lie
  // about 153 from its centre, less than half a cell, so neighbours never touch at any angle.
  const tags = Array.from({ length: Math.floor(width / 330) * Math.floor(height / 330) }, (_, i) => {
    const columns = Math.floor(width / 330)
    const place = `translate(${170 + (i % columns) * 330} ${170 + Math.floor(i / columns) * 330}) rotate(${i * 31})`
    // The even-odd rule turns the small inner rectangle into a hole.
    return `<path transform="${place}" fill="#a86" fill-rule="evenodd" d="M-130-80H130V80H-130ZM-112-20h30v40h-30Z"/>`
  })
  const bed = `<path fill="#ddd" d="M0 0H${width}V${height}H0Z"/>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${bed}${tags.join('')}</svg>`
  // sharp picks the format from the extension of `name`, so `.png` and `.jpg` both work.
  await sharp(Buffer.from(svg)).toFile(join(folder, name))
  return join(folder, name)
}

try {
  const camera = new BedCamera({
    photo: { width: 2592, height: 1944 },
    view: { x: 0, y: 0, width: 490, height: 290 },
    under: { x: 255, y: 155 },
  })
  writeFileSync(join(folder, 'bed.jpg'), await camera.photo(new Marks()))
  await measure('photo of the bed, JPEG to corrected PNG', 'ms', 1000, () =>
    medianTime(() =>
      processes.run('correctBedPhoto', {
        photo: join(folder, 'bed.jpg'),
        target: join(folder, 'bed.png'),
        grid: camera.gridFile(),
        size: { width: 1960, height: 1160 },
        thickness: 5,
      }),
    ),
  )
  const closeUp = await pieces('near.png', 2800, 2000)
  const target = join(folder, 'full.jpeg')
  // Twelve times the same file, as three rows of four.
  const rows = Array.from({ length: 3 }, () => Array(4).fill(closeUp))
  await measure('12 close-ups stitched', 'ms', 3000, () =>
    medianTime(() => processes.run('stitchPictures', { rows, target, steps: [80, 70], ratio: 0.5 }), 3, 1),
  )
  const img_path = await pieces('many.jpg', 4000, 3000)
  await measure('like pieces in 12 million pixels', 'ms', 2500, () =>
    medianTime(
      () =>
        processes.run('findPieces', 'GetPoints', { img_path, refer_box: [40, 90, 300, 250], refer_point: [170, 170] }),
      3,
      1,
    ),
  )
} finally {
  await processes.close()
  rmSync(folder, { recursive: true, force: true })
}
