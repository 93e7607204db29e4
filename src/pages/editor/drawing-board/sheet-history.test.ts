import { expect, test, vi } from 'vitest'
import { fileHelper } from '@/app/files/file-helper'
import { SheetHistory } from './sheet-history'

const files = new Map<string, Uint8Array<ArrayBuffer>>()
vi.spyOn(fileHelper, 'saveFileWithFetch').mockImplementation(async (_type, folder, data) => {
  const filePath = `${folder}${files.size}`
  files.set(filePath, new Uint8Array(data as ArrayBuffer))
  return { result: true, filePath }
})
const read = vi.spyOn(fileHelper, 'readBytes').mockImplementation(async (path) => files.get(path)!)

/** A sheet of one pixel. */
const picture = (shade: number) => ({ data: new Uint8ClampedArray([0, 0, 0, shade]), width: 1, height: 1 })

test('the sheet shows the step that was asked for last, and stays as it is when a step cannot be read', async () => {
  let shown = 0
  const history = new SheetHistory((image) => {
    shown = image?.data[3] ?? 0
  })
  for (shown of [1, 2, 3]) history.record(picture(shown))
  await vi.waitFor(() => expect(files.size).toBe(3))

  read.mockRejectedValueOnce(new Error('gone'))
  await expect(history.go(-1)).rejects.toThrow('gone')
  expect(shown).toBe(3)
  expect(history.canRedo).toBe(false)
  expect(history.isMoving).toBe(false)

  await Promise.all([history.go(-1), history.go(-1), history.go(-1)])
  expect(shown).toBe(0)
  expect(history.canUndo).toBe(false)
  expect(history.isBlank).toBe(true)
  await Promise.all([history.go(1), history.go(1)])
  expect(shown).toBe(2)
  expect(history.canRedo).toBe(true)
  history.record(picture(4))
  expect(history.canRedo).toBe(false)
})
