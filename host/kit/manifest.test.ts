/*
 * Compares types alone, so a field name unknown to the page shows up in type checking, not when
 * the test runs.
 */
import { expectTypeOf, test } from 'vitest'
import type { JobElement, JobParams } from '@/extension-framework/job/values'
import type { LaserElement, Manifest } from './manifest'

test('what the kit reads of a job, the page writes under the same name', () => {
  expectTypeOf<Exclude<keyof LaserElement, keyof JobElement>>().toEqualTypeOf<'increaseAngle'>()
  expectTypeOf<Exclude<keyof Manifest['params'], keyof JobParams>>().toBeNever()
})
