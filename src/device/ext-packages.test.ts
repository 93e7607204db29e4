import { expect, test, vi } from 'vitest'
import { FRAMEWORK_API } from '@/extension-framework'
import { ExtPackages } from './ext-packages'

const host = vi.hoisted(() => ({
  manifest: {},
  app: { url2InterceptorUrl: vi.fn(async () => 'data:text/javascript,') },
  fileHelper: { readJSON: async () => host.manifest },
}))
vi.mock('@/app/services/de-api', () => ({ DeApi: host }))
vi.mock('@/extension-framework', () => ({ FRAMEWORK_API: '2.3' }))

test.each([
  [{ extId: 'TK2', frameworkApi: '1.0' }, `made for framework 1.0, this is ${FRAMEWORK_API}`],
  [{ extId: 'TK1', frameworkApi: '2.0' }, 'holds TK1'],
])('the package %j is refused before its code runs', async (manifest, reason) => {
  host.manifest = manifest
  await expect(new ExtPackages().importModel('TK2')).rejects.toThrow(reason)
  expect(host.app.url2InterceptorUrl).not.toHaveBeenCalled()
})
