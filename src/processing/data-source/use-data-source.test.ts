import { expect, test, vi } from 'vitest'
import { registerService, type AppServices } from '@/app/services'
import type { Machine } from '@/extension-framework'
import { DataSourceManage } from './holder'
import { useDataSource } from './use-data-source'

const LASER = 'laser_10W'
const machine = {
  info: { power: 10 },
  model: {
    modes: [{ value: 'LASER_PLANE', label: '' }],
    types: [{ value: 'VECTOR_CUTTING', imageType: 'VECTOR', modes: ['LASER_PLANE'] }],
    forms: { LASER_PLANE: {} },
    elements: { VECTOR_CUTTING: { power: 10, speed: 5, laser: 'laser_20W' } },
    speeds: {},
  },
} as unknown as Machine

test('forms show what is changed behind them, and the project is saved with it', () => {
  const renewSoon = vi.fn()
  registerService('canvasStore', () => ({ covers: { renewSoon }, pages: {} }) as unknown as AppServices['canvasStore'])
  registerService('deviceManager', () => ({ machine: undefined }) as unknown as AppServices['deviceManager'])
  registerService('dataSourceStore', useDataSource)
  DataSourceManage.init(machine)
  const { dataSource } = DataSourceManage
  dataSource!.pageId = 'page'
  const { elementValues, updateSelectedElements } = useDataSource()
  updateSelectedElements([{ id: 'a', type: 'PATH' }])
  expect(elementValues.laser).toBe('laser_20W')
  dataSource!.batchUpdateLaser(LASER)
  expect(elementValues.laser).toBe(LASER)
  expect(renewSoon).toHaveBeenCalledTimes(1)
})
