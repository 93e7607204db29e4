import { join } from 'node:path'
import sharp from 'sharp'
import type { HostContext } from '../bridge/service'
import { replaceFile } from '../files/replace-file'
import { uniqueStamp } from '../files/unique-name'
import { askPanel, findSimulatedMachines } from './simulated-machines'

/** Pixels for a millimetre of the bed. */
const SCALE = 4

/**
 * Stands in for the phone's camera above the bed: a picture of what a simulated machine has burnt, seen straight from
 * above and cut to the work area. Without a serial number the first machine is taken.
 */
export async function photographBed(
  context: HostContext,
  serialNumber?: string,
  area?: { width: number; height: number },
): Promise<string> {
  const machines = await findSimulatedMachines(context)
  const machine = serialNumber ? machines.find((each) => each.serialNumber === serialNumber) : machines[0]
  if (!machine) throw new Error('There is no camera above this machine')
  const picture = await (await askPanel(context, machine.address, 'picture.png')).arrayBuffer()
  const { width, height } = { ...machine.bed, ...area }
  const cells = { width: Math.round(width * 10), height: Math.round(height * 10) }
  const whole = await sharp(picture).metadata()
  const photo = await sharp(picture)
    .extend({
      right: Math.max(0, cells.width - whole.width),
      bottom: Math.max(0, cells.height - whole.height),
      background: 'white',
    })
    .extract({ left: 0, top: 0, ...cells })
    .toBuffer()
  const path = join(context.folders.temp, `photo-${uniqueStamp()}.png`)
  await replaceFile(
    path,
    await sharp(photo)
      .resize(Math.round(width * SCALE))
      .png()
      .toBuffer(),
  )
  return path
}
