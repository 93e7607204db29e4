import { join } from 'node:path'
import type { Sharp } from 'sharp'
import type { HostContext } from '../bridge/service'
import { replaceFile } from '../files/replace-file'
import { sharp } from '../files/sharp'
import { uniqueStamp } from '../files/unique-name'
import { askPanel, findSimulatedMachines, type SimulatedMachine } from './simulated-machines'

/** Pixels for a millimetre of the bed, and of the machine's own picture of it. */
export const PIXELS_PER_MM = 4
const FULL_SCALE = 10
/** A large bed on a busy computer takes its time. */
const LONGEST_SHOT = 30_000

/** Millimetres; begins in the bed's corner unless it says where. */
type Area = Readonly<{ x?: number; y?: number; width: number; height: number }>

interface BedPhoto extends Pick<SimulatedMachine, 'bed' | 'lastJob'> {
  readonly picture: Buffer
  /** The number of the material, which the phone recognizes. */
  readonly materialId?: string
}

/**
 * Stands in for the phone's camera above the bed: a picture of what a simulated machine has burnt, seen straight from
 * above. Without a serial number the first machine is taken.
 */
export async function photographBed(context: HostContext, serialNumber?: string): Promise<BedPhoto> {
  const machine = await findMachineInView(context, serialNumber)
  if (!machine) throw new Error('There is no camera above this machine')
  return takePhotoOf(context, machine)
}

export async function findMachineInView(
  context: HostContext,
  serialNumber?: string,
): Promise<SimulatedMachine | undefined> {
  const machines = await findSimulatedMachines(context)
  return serialNumber ? machines.find((each) => each.serialNumber === serialNumber) : machines[0]
}

async function takePhotoOf(context: HostContext, machine: SimulatedMachine): Promise<BedPhoto> {
  const { address, bed, lastJob, controls } = machine
  const answer = await askPanel(context, address, 'picture.png', undefined, LONGEST_SHOT)
  const material = controls.find(({ id }) => id === 'material')?.value
  const picture = Buffer.from(await answer.arrayBuffer())
  return { picture, bed, lastJob, materialId: material ? String(material) : undefined }
}

export const viewOfBed = async (context: HostContext, machine: SimulatedMachine): Promise<Sharp> =>
  cutPhoto(await takePhotoOf(context, machine))

/** Writes a photo that is cut to an area. Answers where the picture lies. */
export async function savePhoto(context: HostContext, photo: BedPhoto, area: Area = photo.bed, scale = PIXELS_PER_MM) {
  const path = join(context.folders.temp, `photo-${uniqueStamp()}.png`)
  await replaceFile(path, await (await cutPhoto(photo, area, scale)).png().toBuffer())
  return path
}

/** Brings the camera close to what the last job has burnt, whatever else lies on the bed. */
export const saveCloseUp = (context: HostContext, photo: BedPhoto): Promise<string> =>
  savePhoto(context, photo, photo.lastJob ?? photo.bed, FULL_SCALE)

/** Millimetres around a place where the height is measured. */
const FREE = 10

/** A place where nothing was burnt yet, as near to the middle as there is one. */
export async function findFreePlace(photo: BedPhoto, area = photo.bed): Promise<{ x: number; y: number } | undefined> {
  const [width, height] = [area.width, area.height].map((length) => Math.floor(length / FREE))
  const view = (await cutPhoto(photo, { width: width * FREE, height: height * FREE })).flatten({ background: 'white' })
  const fields = await view.greyscale().resize(width, height, { fit: 'fill', kernel: 'linear' }).raw().toBuffer()
  return [...fields.keys()]
    .filter((i) => fields[i] === 255)
    .map((i) => ({ x: ((i % width) + 0.5) * FREE, y: (Math.floor(i / width) + 0.5) * FREE }))
    .sort((a, b) => farOff(a) - farOff(b))[0]

  function farOff({ x, y }: { x: number; y: number }) {
    return Math.hypot(x - area.width / 2, y - area.height / 2)
  }
}

async function cutPhoto({ picture, bed }: BedPhoto, area: Area = bed, scale = PIXELS_PER_MM): Promise<Sharp> {
  const { x = 0, y = 0, width, height } = area
  const [left, top, across, down] = [x, y, width, height].map((length) => Math.round(length * FULL_SCALE))
  const whole = await sharp(picture).metadata()
  const photo = await sharp(picture)
    .extend({
      right: Math.max(0, left + across - whole.width),
      bottom: Math.max(0, top + down - whole.height),
      background: 'white',
    })
    .extract({ left, top, width: across, height: down })
    .toBuffer()
  return sharp(photo).resize(Math.round(width * scale))
}
