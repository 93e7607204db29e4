import { beforeEach, expect, it, vi } from 'vitest'
import { accessoryAddress, DONGLE } from '@/common/accessory-boards'
import { decodeAccessoryFrame, frameSubDeviceCommand } from '@/common/accessory-frame'
import { useControl } from '../panel/controls'
import { Accessories } from './accessories'

let accessories: Accessories
beforeEach(() => {
  accessories = new Accessories()
})

/** Nothing when nobody answers. */
function ask(command: string, board: { type: number; subType: number } = DONGLE) {
  const frame = frameSubDeviceCommand([...accessoryAddress(board), ...Buffer.from(command + '\n')])
  const reply = accessories.answer(frame)
  return reply ? decodeAccessoryFrame(reply)!.text : ''
}

it('takes up accessories, obeys for them while they are linked, and forgets them', async () => {
  const { fan, purifier } = accessories
  const links: string[] = []
  accessories.on('link', (type, board) => links.push(`${type} ${board}`))
  expect(ask('M9082', fan.board)).toBe('')
  expect(ask('M9092 T5000')).toBe(`M9092 0,${fan.id},4601AB,0;1,${purifier.id},4501AB,0`)
  expect(ask(`M9093 A${fan.id} B1`)).toBe('M9093 OK')
  expect(ask('M9098')).toBe(`M9098 0,${fan.id},4601AB,1`)
  await vi.waitFor(() => expect(links).toEqual(['CONNECT pipeline_fan_gd330']))

  expect(ask('M9064 A3', fan.board)).toBe('M9064 OK')
  expect(ask('M9082', fan.board)).toBe('M9082 V40.213.001 4622 A3 C3 Z1 E:"SIM2130001"')
  ask('M9064 B-1', fan.board)
  ask('M9079 S0', fan.board)
  expect(ask('M9082', fan.board)).toContain(' A3 C4 Z0 ')
  expect(accessories.firmware).toEqual([{ contentId: 'lmr-ductFan-firmware', contentVersion: '40.213.001.4622' }])

  expect(ask(`M9097 A${fan.id}`)).toBe('M9097 OK')
  expect(ask('M9082', fan.board)).toBe('')
  await vi.waitFor(() => expect(links.at(-1)).toBe('DISCONNECT pipeline_fan_gd330'))
})

it('reports what people do at an accessory, as long as the machine can hear it', () => {
  const { purifier } = accessories
  const lines: string[] = []
  accessories.on('report', (line) => lines.push(line))
  ask(`M9093 A${purifier.id} B1`)
  expect(ask('M9033', purifier.board)).toBe('M9033 V40.212.001 4528 A2 H95 L80 L70 L60 L50 S0 E:"SIM2120001"')
  useControl(purifier.controls(), { action: 'filter2', value: 9 })
  useControl(purifier.controls(), { action: 'door', on: false })
  accessories.hasDongle = false
  useControl(purifier.controls(), { action: 'door', on: true })
  expect(lines).toEqual(['M9039 A2 H95 L9 L70 L60 L50 S0', 'M9039 A2 H95 L9 L70 L60 L50 S1'])
})
