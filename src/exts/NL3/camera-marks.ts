/*
 * Adapts the driver to the steps of a camera's calibration. Moving, measuring and sending first
 * have to pass their checks, and a failed check rejects before the driver is asked for anything.
 */
import { TOOL_TYPE } from '@lathmere/common'
import { passChecks, type MarkBurner } from '@lathmere/framework'
import { CAMERA_CHECKS, MOVE_CHECKS } from './checks'
import { wattsOf } from './heads'
import type { Nl3 } from './info'
import { programAround } from './job/templates'
import { toRedCross } from './offsets'

/** Burns the marks by which a phone's camera is calibrated. */
export const markBurner = (machine: Nl3): MarkBurner => ({
  async moveTo(place) {
    await passChecks(machine, MOVE_CHECKS)
    await machine.driver!.moveHead(place)
  },
  async measure() {
    await passChecks(machine, CAMERA_CHECKS)
    await machine.driver!.headRecords.readOffsets()
    return machine.driver!.measureHere()
  },
  readPower: async () => wattsOf((await machine.driver!.readHeads()).active),
  offsetAt(height) {
    // Turns the way to the red cross round into the head's offset: -1, 0.4 becomes 1, -0.4.
    const { x, y } = toRedCross('laser', machine.info.offsets, height)
    return { x: -x, y: -y }
  },
  async send(path, transfer) {
    const { signal } = transfer
    // The transfer's signal goes to the checks as well, so cancelling reaches them before anything
    // is sent.
    await passChecks(machine, CAMERA_CHECKS, { signal })
    await machine.driver!.sendProgram(path, TOOL_TYPE.LASER, transfer, programAround({ x: 0, y: 0 }, { head: 'LASER' }))
  },
})
