/*
 * Holds the four requests that change a setting to one rule: empty or odd answers pass, the result
 * "fail" throws.
 */
import { expect, test } from 'vitest'
import { HTTP } from './http-api'

test('a setting is taken over unless the machine refuses it, whatever else it answers', () => {
  for (const { read } of [HTTP.rename, HTTP.setPurifierCheck, HTTP.setPurifierTimeout, HTTP.setLaserPower]) {
    for (const reply of ['', 'OK', {}, { result: 'success' }]) expect(() => read(reply)).not.toThrow()
    expect(() => read({ result: 'fail' })).toThrow()
  }
})
