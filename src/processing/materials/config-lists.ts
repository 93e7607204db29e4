import { getDataTypeItems, getParamsTemplates } from '@/app/cloud/endpoints'

export interface ConfigItem<Code = string> {
  id: number
  name: string
  code: Code
}
/** A machine with the heads that it can carry. */
export type DeviceConfig = ConfigItem & { laserIDList: number[] }

interface Range {
  min: number
  max: number
}
/** Power in percent rises over the columns, speed in mm/s over the rows. */
export interface MatrixParams {
  row: number
  col: number
  powerRange: Range
  speedRange: Range
}
/** A field of squares with which a material is tried. */
interface TestTemplate {
  id: number
  image: string
  laserPowerID: number
  processingType: string
  recommendMaterials: string
  recommendWidth: number
  recommendHeight: number
  matrixParams: MatrixParams
}

const toTemplate = (record: any): TestTemplate => ({
  id: record.id,
  image: record.image,
  laserPowerID: record.laserPowerId,
  processingType: record.processingType?.code,
  recommendMaterials: record.recommendMaterials,
  recommendWidth: record.recommendWidth,
  recommendHeight: record.recommendHeight,
  matrixParams: {
    row: record.rows,
    col: record.columns,
    powerRange: { min: record.minPower, max: record.maxPower },
    speedRange: { min: record.minSpeed, max: record.maxSpeed },
  },
})

/** The cloud's lists for those who try a material; each is fetched once. */
export class MaterialConfigLists {
  deviceConfigList: DeviceConfig[] = []
  laserPowerConfigList: ConfigItem<number>[] = []
  laserSourceConfigList: ConfigItem[] = []
  private readonly templates = new Map<number, TestTemplate[]>()

  async initConfigData() {
    const lists = [this.deviceConfigList, this.laserPowerConfigList, this.laserSourceConfigList]
    if (lists.some(({ length }) => !length)) await this.fetchLists()
    const { deviceConfigList, laserPowerConfigList: laserConfigList, laserSourceConfigList } = this
    return { deviceConfigList, laserConfigList, laserSourceConfigList }
  }

  private async fetchLists(): Promise<void> {
    const types = ['device_mode', 'laser_power', 'laser_source']
    const answer = await getDataTypeItems({ types, associated: ['laser_power'] })
    const [devices, powers, sources] = types.map((type) =>
      (answer[type] ?? []).filter(({ status }) => status === 'enabled'),
    )
    this.deviceConfigList = devices.map(({ id, name, code, associatedItems }) => {
      const { laser_power: heads = [] } = (associatedItems ?? {}) as { laser_power?: { id: number }[] }
      return { id, name, code, laserIDList: heads.map((head) => head.id) }
    })
    this.laserPowerConfigList = powers.map(({ id, name, code }) => ({ id, name, code: Number(code) }))
    this.laserSourceConfigList = sources.map(({ id, name, code }) => ({ id, name, code }))
  }

  async initTemplateConfigData(deviceID: number): Promise<TestTemplate[]> {
    const known = this.templates.get(deviceID)
    if (known) return known
    const templates = ((await getParamsTemplates(deviceID)).list ?? []).map(toTemplate)
    this.templates.set(deviceID, templates)
    return templates
  }

  getTemplateConfigList(wanted: { deviceID: number; laserPowerID: number; processingType: string }): TestTemplate[] {
    return (this.templates.get(wanted.deviceID) ?? []).filter(
      ({ laserPowerID, processingType }) =>
        laserPowerID === wanted.laserPowerID && processingType === wanted.processingType,
    )
  }
}
