import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { MODELS } from '../models'
import { type Cloud, startCloud } from './cloud'

let cloud: Cloud
beforeEach(async () => {
  cloud = await startCloud()
})
afterEach(() => cloud.close())

async function call(method: string, path: string, body?: unknown, token = '') {
  const headers = { 'Content-Type': 'application/json', uToken: token }
  const text = body === undefined ? undefined : JSON.stringify(body)
  return (await fetch(cloud.url + path, { method, headers, body: text })).json() as Promise<any>
}

async function signIn(email = 'ada@example.com', password = 'correct horse') {
  return (await call('POST', '/pages/account/session', { email, password })).data.token as string
}

it('signs users in with their password only, until they sign out', async () => {
  const token = await signIn()
  expect((await call('GET', '/user/basic', undefined, token)).data).toMatchObject({ uid: 10001, userName: 'ada' })
  expect((await call('POST', '/pages/account/session', { email: 'ada@example.com', password: 'x' })).code).not.toBe(0)
  await call('POST', '/user/logout', {}, token)
  expect((await call('GET', '/user/basic', undefined, token)).code).toBe(20101)
})

it('keeps the files of each user apart', async () => {
  const ada = await signIn()
  const bob = await signIn('bob@example.com')
  const form = new FormData()
  form.append('file', new Blob(['a project']), 'a.lmr')
  const stored = await fetch(cloud.url + '/v1/web/storage/file', {
    method: 'POST',
    body: form,
    headers: { uToken: ada },
  })
  const { url } = ((await stored.json()) as any).data
  const record = { name: 'Sign', url, cover: '', deviceExtID: 'TK2' }
  const { id, fileSize } = (await call('POST', '/v1/web/my/file', record, ada)).data
  expect(fileSize).toBe(9)
  expect(await (await fetch(url)).text()).toBe('a project')
  await call('PATCH', `/v1/web/my/file/${id}/name`, { name: 'Door sign' }, ada)
  const { data } = await call('GET', '/v1/web/my/files?current=1&pageSize=10', undefined, ada)
  expect(data).toMatchObject({ list: [{ name: 'Door sign' }], limit: 10, pagination: { total: 1 } })
  expect((await call('DELETE', `/v1/web/my/file/${id}`, undefined, bob)).code).toBe(404)
  expect((await call('DELETE', `/v1/web/my/file/${id}`, undefined, ada)).code).toBe(0)
  expect((await call('GET', `/storage/${url.split('/').at(-1)}`)).code).toBe(404)
})

describe('materials', () => {
  it('sends what the application lacks or has in an older state, with values for every head', async () => {
    const { addDetail } = (await call('POST', '/v2/lmr/materials/increment', { data: [] })).data
    expect(addDetail).toHaveLength(10)
    for (const watts of [2, 5, 10, 20, 40])
      for (const code of ['PDX1', 'KTW2', 'KTW3'])
        for (const { machineParas } of addDetail)
          expect(machineParas).toContainEqual(
            expect.objectContaining({
              deviceMode: expect.objectContaining({ code }),
              laserPower: expect.objectContaining({ code: watts }),
              processingType: expect.objectContaining({ code: 'FILL_VECTOR_ENGRAVING' }),
            }),
          )
    const [{ id, updatedAt, images }, other] = addDetail
    const known = [
      { id, updatedAt },
      { id: other.id, updatedAt: 1 },
    ]
    const later = (await call('POST', '/v2/lmr/materials/increment', { data: known })).data
    expect(later.addDetail.length).toBe(8)
    expect(later.updateDetail.map((each: any) => each.id)).toEqual([other.id])
    expect((await fetch(images[0])).headers.get('content-type')).toBe('image/svg+xml')
  })

  it('names what it recommends after the light source where a machine has two to choose from', async () => {
    const { addDetail } = (await call('POST', '/v2/lmr/materials/increment', { data: [] })).data
    const wood = addDetail[0]
    const metal = addDetail.at(-1)
    const plans = (material: any, product: string) => [
      ...new Set(
        material.machineParas
          .filter(({ deviceMode }: any) => deviceMode.code === product)
          .map(({ planType, laserPower }: any) => `${planType} ${laserPower.code}`),
      ),
    ]
    expect(plans(wood, 'PVX1')).toEqual(['blue 10'])
    expect(plans(metal, 'PVX1')).toEqual(['blue 10', 'red 2'])
    expect(plans(metal, 'QX405')).toEqual(['blue 10'])
  })

  it('has heads, recommended values and test cards for every model', async () => {
    const { addDetail } = (await call('POST', '/v2/lmr/materials/increment', { data: [] })).data
    const { device_mode: devices } = (await call('GET', '/v1/public/data/types/items')).data
    const token = await signIn()
    for (const { productId } of Object.values(MODELS)) {
      const { id, associatedItems } = devices.find(({ code }: any) => code === productId)
      const address = `/v1/lmr/my/materials/params_template?deviceModeId=${id}`
      const { list } = (await call('GET', address, undefined, token)).data
      for (const head of associatedItems.laser_power) {
        const isFor = (values: any) => values.deviceMode.code === productId && values.laserPower?.id === head.id
        expect(addDetail.some(({ machineParas }: any) => machineParas.some(isFor))).toBe(true)
        const cards = list.filter(({ laserPowerId }: any) => laserPowerId === head.id)
        expect(new Set(cards.map(({ recommendMaterials }: any) => recommendMaterials)).size).toBeGreaterThan(1)
        const names = cards.map((card: any) => `${card.processingType.code} ${card.recommendMaterials}`)
        expect(new Set(names).size).toBe(names.length)
      }
      expect((await fetch(list[0].image)).headers.get('content-type')).toBe('image/svg+xml')
    }
  })

  it('keeps a material that a user has made', async () => {
    const token = await signIn()
    const values = { deviceModeId: 102, laserPowerId: 203, laserSourceId: 301, processingTypeId: 401 }
    const make = () => call('POST', '/v1/lmr/material', { name: { en: 'Beech' }, machineParas: [values] }, token)
    const made = await make()
    const { id } = made.data
    expect(made.data.machineParas[0]).toMatchObject({ deviceMode: { code: 'KTW2' }, laserPower: { code: 10 } })
    await call('PUT', `/v1/lmr/material/${id}`, { id, name: { en: 'Oak' }, machineParas: [] }, token)
    expect((await call('GET', '/v1/lmr/my/materials', undefined, token)).data.list).toMatchObject([
      { name: { en: 'Oak' } },
    ])
    // The cloud of another computer, which has no materials yet, doesn't begin with the same number.
    await call('DELETE', `/v1/lmr/material/${id}`, undefined, token)
    expect((await make()).data.id).not.toBe(id)
  })
})

it('offers a content only to those who run an older one', async () => {
  const ask = async (contentVersion: string) =>
    (await call('POST', '/efficacy/v1/package/version/latest', { contentId: 'lmr-tk2-firmware', contentVersion })).data
  expect((await ask('40.31.8')).contents).toEqual([])
  cloud.contents.offer('lmr-tk2-firmware', { version: '40.31.20', name: 'tk2.bin', bytes: Buffer.from('firmware') })
  expect((await ask('40.31.20')).contents).toEqual([])
  const { version, contents } = await ask('40.31.8')
  expect(version).toBe('40.31.20')
  expect(contents[0].fileSize).toBe(8)
  expect(await (await fetch(contents[0].url)).text()).toBe('firmware')
})
