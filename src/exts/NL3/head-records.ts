import { HEAD_CODE } from '@lathmere/common'
import { fieldsOf } from '@lathmere/framework'
import { LASER_CODES, wattsOf } from './heads'
import { writeOffset, type Offset, type OffsetKind } from './offsets'
import type { Nl3Session } from './session'

const { PRINTER, CUT, PRESS, DISC } = HEAD_CODE

/** Heads that can be calibrated from here. */
export type CalibratedHead = 'laser' | 'printer'

export const calibratedHead = (code: number): CalibratedHead | undefined =>
  LASER_CODES.includes(code) ? 'laser' : code === PRINTER ? 'printer' : undefined

/** Names under which the machine keeps the offsets of its heads. */
const OFFSETS: Readonly<Record<OffsetKind, string>> = {
  laser: 'drivingLaser',
  printer: 'inkPrinter',
  active_cut: 'active_cut',
}

/**
 * The names of a head's serial numbers: the machine is asked by the first, and keeps that of the calibrated one under
 * the second.
 */
function serialNames(code: number) {
  if (LASER_CODES.includes(code)) return { asked: 'LASER', kept: `LASER_${wattsOf(code)}W` }
  if (code === PRINTER) return { asked: 'PRINTER', kept: 'PRINTER' }
  return [CUT, PRESS, DISC].includes(code as never) ? { asked: 'ACTIVE', kept: 'ACTIVE' } : undefined
}

/** Records that the machine keeps of its heads: which it knows, and where they work. */
export interface HeadRecords {
  /** Whether the fitted head has a serial number, and was the last of its kind that was calibrated. */
  identify(): Promise<'known' | 'new' | 'nameless'>
  /** Reads the offsets as they are now: the machine may have been calibrated from elsewhere. */
  readOffsets(): Promise<void>
  /** Keeps the offsets of the fitted head, which is known from then on. */
  keep(offsets: readonly Offset[]): Promise<void>
}

/** A machine that has nothing to tell refuses the question. */
const unlessRefused = async <T>(answer: Promise<T>): Promise<T | undefined> => {
  try {
    return await answer
  } catch (error) {
    if (fieldsOf(error).code) return undefined
    throw error
  }
}

export function headRecords({ machine, calls }: Nl3Session): HeadRecords {
  const readSerial = (type: string) => unlessRefused(calls.serialNumber({ data: { type } }))

  async function readOffsets(): Promise<void> {
    const read = async (type: string, ...names: string[]) => {
      const records = names.map((value) => unlessRefused(calls.offset({ data: { type, value } })))
      return (await Promise.all(records)).filter((offset) => offset !== undefined)
    }
    const [laser, printer, active_cut, [height], [turning]] = await Promise.all([
      read(OFFSETS.laser, 'R1', 'R2'),
      read(OFFSETS.printer, 'R1', 'R2'),
      read(OFFSETS.active_cut, ''),
      read('active_cut_z', ''),
      read('active_cut_w', ''),
    ])
    const tool = { ...(height?.z && { contact: height.z }), ...(turning?.x && { turn: turning.x }) }
    machine.update({ offsets: { laser, printer, active_cut, ...tool } })
  }

  return {
    readOffsets,
    async identify() {
      const names = serialNames(machine.info.active)
      if (!names) return 'known'
      const serial = await readSerial(names.asked)
      if (!serial) return 'nameless'
      const kept = await calls.getConfigs({ data: { kv: [names.kept] } })
      return kept[names.kept] === serial ? 'known' : 'new'
    },
    async keep(offsets) {
      const { active } = machine.info
      const type = OFFSETS[calibratedHead(active)!]
      const { asked, kept } = serialNames(active)!
      for (const [index, offset] of offsets.entries())
        await calls.keepOffset({ data: { type, value: writeOffset(offset, index) } })
      const serial = await readSerial(asked)
      if (!serial) throw new Error('the head has no serial number')
      await calls.setConfigs({ data: { kv: { [kept]: serial } } })
      await readOffsets()
    },
  }
}
