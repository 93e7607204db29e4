import { expect, test } from 'vitest'
import { listMachineModels } from './machine-models'

const card = (code: string, sno: number, status = 'enabled') => ({ code, sno, status })

test('the shop decides which machine models are offered, and in which order', () => {
  const cards = { TK1: card('TK1', 3), TK2: card('TK2', 1), TK3: card('TK3', 2, 'hidden') }
  const codes = (...onSale: object[]) => listMachineModels(cards, onSale).map(({ code }) => code)
  expect(codes()).toEqual(['TK2', 'TK1'])
  expect(codes(card('TK2', 9), card('TK3', 4), card('VR9', 1), card('TK1', 5, 'disabled'))).toEqual(['TK3', 'TK2'])
})
