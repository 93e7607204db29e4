import { expect, test } from 'vitest'
import { readDrawingText } from './drawing-text'

const bytesOf = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

test('letters are read as they were written, and different names stay different whatever they mean', async () => {
  const read = (text: string | Uint8Array<ArrayBuffer>) => readDrawingText(new Blob([text]))
  const header = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?>`
  expect(await read(`${header('iso-8859-1')}Größe`)).toContain('Größe')
  expect(await read(bytesOf(`${header('iso-8859-2')}Gr\xf6\xdfe \xb1`))).toContain('Größe ą')
  expect(await read(bytesOf(`${header('x-unheard-of')}Gr\xf6\xdfe`))).toContain('Größe')
  const wide = bytesOf(`\xff\xfe${Array.from(`${header('utf-16')}Größe`).join('\0')}\0`)
  expect(await read(wide)).toBe(`${header('utf-16')}Größe`)
  expect(await read(wide.map((_, i) => wide[i ^ 1]))).toBe(`${header('utf-16')}Größe`)
  expect(await read(bytesOf('LAYER\nS\xe4ge\nLAYER\nS\xfcge'))).toBe('LAYER\nSäge\nLAYER\nSüge')
})

/** A line from 0 to 100, 50 in the way of old programs, which have one byte for a code, and of newer ones. */
const binary = (codeOf: (code: number) => string) => {
  const real = (value: number) => String.fromCharCode(...new Uint8Array(new Float64Array([value]).buffer))
  const parts = [0, 'SECTION\0', 2, 'ENTITIES\0', 0, 'LINE\0', 62, '\x05\0', 11, real(100), 21, real(50), 0, 'EOF\0']
  return bytesOf(
    'Anybody Binary DXF\r\n\x1a\0' + parts.map((part) => (typeof part === 'number' ? codeOf(part) : part)).join(''),
  )
}

test.each([
  ['one byte', binary((code) => String.fromCharCode(code))],
  ['two bytes', binary((code) => String.fromCharCode(code, 0))],
])('a drawing that is no text is written as one, with codes of %s', async (_, bytes) => {
  const text = await readDrawingText(new Blob([bytes]))
  expect(text.split('\n')).toEqual('0 SECTION 2 ENTITIES 0 LINE 62 5 11 100 21 50 0 EOF'.split(' '))
})
