import { expect, test } from 'vitest'
import { NodeLinkedList } from './node-list'

const ring = (text: string) => NodeLinkedList.create([...text], (a, b) => a === b)

test('a list whose last value repeats the first is a ring', () => {
  const list = ring('abca')
  expect([list.length, list.isClosed, list.end?.value, list.head?.value]).toEqual([3, true, 'a', 'c'])
  expect(list.toJSON().join('')).toBe('abca')
  expect(list.search((value) => value === 'x')).toBeUndefined()
  expect(list.clone((a, b) => a === b).isClosed).toBe(true)
  list.disconnect()
  expect(list.toJSON().join('')).toBe('abc')
  expect([ring('a').isClosed, ring('').toJSON()]).toEqual([false, []])
})

test.each<[string, string, (list: NodeLinkedList<string>) => void, string]>([
  ['insert before the first', 'abc', (list) => list.insertPrev(list.end!, { value: 'x' }), 'xabc'],
  ['insert after the last', 'abc', (list) => list.insertNext(list.head!, { value: 'x' }), 'abcx'],
  ['insert before the first of a ring', 'abca', (list) => list.insertPrev(list.end!, { value: 'x' }), 'xabcx'],
  ['insert after the last of a ring', 'abca', (list) => list.insertNext(list.head!, { value: 'x' }), 'abcxa'],
  ['delete the first', 'abc', (list) => list.delete(list.end!), 'bc'],
  ['delete the last of a ring', 'abca', (list) => list.delete(list.head!), 'aba'],
  ['open a ring', 'abcda', (list) => list.delete(list.end!.next!, false), 'cda'],
  ['delete all', 'aba', (list) => [list.delete(list.end!), list.delete(list.end!)], ''],
  ['move', 'abcd', (list) => list.moveToNext(list.end!.next!.next!, list.end!), 'bcad'],
])('%s', (_, values, change, expected) => {
  const list = ring(values)
  change(list)
  expect(list.toJSON().join('')).toBe(expected)
  expect(list.length).toBe(new Set(expected).size)
})
