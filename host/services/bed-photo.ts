import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import type { HostContext } from '../bridge/service'
import { replaceFile } from '../files/replace-file'
import { uniqueStamp } from '../files/unique-name'
import { askPanel, findSimulatedMachines, type SimulatedMachine } from './simulated-machines'

/** Pixels for a millimetre of the bed. */
export const SCALE = 4
/** A large bed on a busy computer takes its time. */
const LONGEST_SHOT = 30_000

/**
 * Stands in for the phone's camera above the bed: a picture of what a simulated machine has burnt, seen straight from
 * above and cut to the work area. Without a serial number the first machine is taken.
 */
export async function photographBed(
  context: HostContext,
  serialNumber?: string,
  area?: { width: number; height: number },
): Promise<string> {
  const machine = await findMachineInView(context, serialNumber)
  if (!machine) throw new Error('There is no camera above this machine')
  const path = join(context.folders.temp, `photo-${uniqueStamp()}.png`)
  await replaceFile(path, await (await viewOfBed(context, machine, area)).png().toBuffer())
  return path
}

export async function findMachineInView(
  context: HostContext,
  serialNumber?: string,
): Promise<SimulatedMachine | undefined> {
  const machines = await findSimulatedMachines(context)
  return serialNumber ? machines.find((each) => each.serialNumber === serialNumber) : machines[0]
}

export async function viewOfBed(
  context: HostContext,
  machine: SimulatedMachine,
  area?: { width: number; height: number },
): Promise<Sharp> {
  const picture = await (await askPanel(context, machine.address, 'picture.png', undefined, LONGEST_SHOT)).arrayBuffer()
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
  return sharp(photo).resize(Math.round(width * SCALE))
}
