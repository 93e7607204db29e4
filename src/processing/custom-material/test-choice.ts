import { computed, reactive, ref, shallowRef } from 'vue'
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { speedLimitOf } from '@/extension-framework/machine/offers'
import { MaterialConfigLists, type DeviceConfig, type MatrixParams } from '../materials/config-lists'
import { laserModesOf, processTypesOf, type LaserMode, type ProcessType } from './laser-modes'
import { createTestCard, DEFAULT_MATRIX_PARAMS } from './test-card'

/** Message key of the failure when the cloud does not know the machine. */
export const UNKNOWN_DEVICE = 'app_v2_2.no_custom_materials'
const lists = new MaterialConfigLists()

/** Choice for the next test of a material: the laser, the way of burning, and the powers and speeds. */
export function useTestChoice() {
  const device = shallowRef<DeviceConfig>()
  const laserModes = shallowRef<LaserMode[]>([])
  const hasTemplates = ref(false)
  const chosen = reactive({ laser: '', type: PROCESSING_TYPE.VECTOR_ENGRAVING as string, templateId: 0 })

  const laserMode = computed(() => laserModes.value.find(({ name }) => name === chosen.laser))
  const processTypes = computed(() => processTypesOf(laserMode.value))
  const processingType = computed(
    () => processTypes.value.find(({ code }) => code === chosen.type) ?? processTypes.value[0],
  )
  const speedRange = computed(() => speedRangeOf(laserMode.value, processingType.value))

  /** Every way of burning keeps its own test card. */
  const matrices = reactive<Record<string, MatrixParams>>({})
  const matrixKey = computed(() => `${processingType.value.code}_${chosen.laser}`)
  const matrix = computed<MatrixParams>({
    get: () => matrices[matrixKey.value] ?? { ...DEFAULT_MATRIX_PARAMS, speedRange: speedRange.value },
    set: (params) => {
      matrices[matrixKey.value] = params
    },
  })
  const templates = computed(() =>
    hasTemplates.value ? templatesFor(processingType.value, device.value, laserMode.value) : [],
  )

  function choose(change: Partial<typeof chosen>): void {
    Object.assign(chosen, { templateId: 0 }, change)
    const template = templates.value.find(({ id }) => id === change.templateId)
    if (template) matrix.value = template.matrixParams
  }

  function adjustMatrix(change: Partial<MatrixParams>): void {
    matrix.value = { ...matrix.value, ...change }
    chosen.templateId = 0
  }

  function createCard() {
    const { model } = services.deviceManager.machine!
    return createTestCard(matrix.value, {
      processingType: processingType.value.code,
      machine: model.name ?? model.id,
      power: chosen.laser,
      light: laserMode.value?.source.code,
    })
  }

  const offered = { device, laserModes, laserMode, processTypes, processingType, speedRange, templates }
  return { ...offered, hasTemplates, chosen, matrix, choose, adjustMatrix, createCard }
}
type TestChoice = ReturnType<typeof useTestChoice>

function speedRangeOf(laser: LaserMode | undefined, { code }: ProcessType) {
  const table = services.deviceManager.machine?.model.speeds ?? {}
  const form = { mode: PROCESSING_MODE.LASER_PLANE }
  const limit = speedLimitOf(table, laser?.power.code, form, { processingType: code })
  return { min: limit?.min ?? 1, max: limit?.max ?? 2 }
}

function templatesFor({ code }: ProcessType, device?: DeviceConfig, laser?: LaserMode) {
  if (!device || !laser) return []
  return lists.getTemplateConfigList({ deviceID: device.id, laserPowerID: laser.power.id, processingType: code })
}

/**
 * Offers the lasers that are fitted to the machine, or else all that it can have. Answers all of them. Fails when the
 * cloud does not know the machine.
 */
export async function loadLasers({ device, laserModes, chosen }: TestChoice) {
  const { machine, currentPower } = services.deviceManager
  const { deviceConfigList, laserConfigList, laserSourceConfigList } = await lists.initConfigData()
  const config = deviceConfigList.find(({ code }) => code === machine?.model.productID)
  device.value = config
  if (!config) throw new Error(UNKNOWN_DEVICE)
  const watts = [currentPower || machine?.model.defaultPower].flat().map(Number)
  const modes = laserModesOf(config, laserConfigList, laserSourceConfigList, watts)
  const fitted = modes.filter((mode) => watts.includes(mode.power.code))
  laserModes.value = fitted.length ? fitted : modes
  chosen.laser = laserModes.value[0]?.name ?? ''
  return { device: config, modes }
}

/** Loads the maker's test cards. Without them the user sets his own. */
export async function loadTemplates({ device, hasTemplates }: TestChoice): Promise<void> {
  try {
    await lists.initTemplateConfigData(device.value!.id)
    hasTemplates.value = true
  } catch (error) {
    appLogger.warn('no templates of test cards', error)
  }
}
