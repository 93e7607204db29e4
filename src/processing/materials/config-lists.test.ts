import { expect, test, vi } from 'vitest'
import { MaterialConfigLists } from './config-lists'

const heads = [{ id: 201, name: '10 W', code: '10', status: 'enabled' }]
const endpoints = vi.hoisted(() => ({ getDataTypeItems: vi.fn(), getParamsTemplates: vi.fn() }))
vi.mock('@/app/cloud/endpoints', () => endpoints)

test('the lists for trying a material are fetched once, without what is switched off', async () => {
  endpoints.getDataTypeItems.mockResolvedValue({
    device_mode: [{ id: 1, name: 'A', code: 'A', status: 'enabled', associatedItems: { laser_power: heads } }],
    laser_power: heads,
    laser_source: ['enabled', 'disabled'].map((status, id) => ({ id, name: status, code: status, status })),
  })
  const template = { id: 5, laserPowerId: 201, processingType: { code: 'VECTOR_CUTTING' }, rows: 3, columns: 4 }
  endpoints.getParamsTemplates.mockResolvedValue({ list: [template, { ...template, id: 6, laserPowerId: 202 }] })

  const lists = new MaterialConfigLists()
  const { deviceConfigList, laserConfigList, laserSourceConfigList } = await lists.initConfigData()
  await lists.initConfigData()
  expect(deviceConfigList[0].laserIDList).toEqual([201])
  expect(laserConfigList[0].code).toBe(10)
  expect(laserSourceConfigList.length).toBe(1)

  const wanted = { deviceID: 1, laserPowerID: 201, processingType: 'VECTOR_CUTTING' }
  expect(lists.getTemplateConfigList(wanted)).toEqual([])
  await lists.initTemplateConfigData(1)
  await lists.initTemplateConfigData(1)
  expect(lists.getTemplateConfigList(wanted).map(({ id, matrixParams }) => [id, matrixParams.row])).toEqual([[5, 3]])
  expect([endpoints.getDataTypeItems, endpoints.getParamsTemplates].map(({ mock }) => mock.calls.length)).toEqual([
    1, 1,
  ])
})
