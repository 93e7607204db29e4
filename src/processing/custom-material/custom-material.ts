import { computed, reactive, ref, shallowRef } from 'vue'
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { newId } from '@/common/ids'
import { createCustomMaterial, getCustomMaterialDetail, updateCustomMaterial } from '@/app/cloud/endpoints'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { speedLimitOf } from '@/extension-framework/machine/offers'
import { MaterialConfigLists, type DeviceConfig, type MatrixParams } from '../materials/config-lists'
import { laserModesOf, processTypesOf, type LaserMode } from './laser-modes'
import { readMaterial, writeMaterial, type MaterialDraft } from './material-record'
import { uploadCover, type FoundGrid } from './photo'
import { createTestCard, DEFAULT_MATRIX_PARAMS } from './test-card'

const UNKNOWN_DEVICE = 'app_v2_2.no_custom_materials'
const UNNAMED = { 'zh-CN': '未命名材料' } as Record<string, string>
const lists = new MaterialConfigLists()

/** A material that the user makes, with what is chosen for its next test. */
export function useCustomMaterial() {
  const { deviceManager, localization, materialStore, modal } = services
  const material = reactive<MaterialDraft>({ name: '', thickness: null, images: [], effects: [], others: [] })
  const device = shallowRef<DeviceConfig>()
  const laserModes = shallowRef<LaserMode[]>([])
  const chosen = reactive({ laser: '', type: PROCESSING_TYPE.VECTOR_ENGRAVING as string, templateId: 0 })
  const isSaving = ref(false)

  const laserMode = computed(() => laserModes.value.find(({ name }) => name === chosen.laser))
  const processTypes = computed(() => processTypesOf(laserMode.value))
  const processingType = computed(
    () => processTypes.value.find(({ code }) => code === chosen.type) ?? processTypes.value[0],
  )
  const speedRange = computed(() => {
    const table = deviceManager.machine?.model.speeds ?? {}
    const form = { mode: PROCESSING_MODE.LASER_PLANE }
    const limit = speedLimitOf(table, laserMode.value?.power.code, form, { processingType: processingType.value.code })
    return { min: limit?.min ?? 1, max: limit?.max ?? 2 }
  })

  /** Every way of burning keeps its own test card. */
  const matrices = reactive<Record<string, MatrixParams>>({})
  const matrixKey = computed(() => `${processingType.value.code}_${chosen.laser}`)
  const matrix = computed<MatrixParams>({
    get: () => matrices[matrixKey.value] ?? { ...DEFAULT_MATRIX_PARAMS, speedRange: speedRange.value },
    set: (params) => {
      matrices[matrixKey.value] = params
    },
  })
  const hasTemplates = ref(false)
  const templates = computed(() =>
    hasTemplates.value && device.value && laserMode.value
      ? lists.getTemplateConfigList({
          deviceID: device.value.id,
          laserPowerID: laserMode.value.power.id,
          processingType: processingType.value.code,
        })
      : [],
  )

  const createCard = () =>
    createTestCard(matrix.value, {
      processingType: processingType.value.code,
      machine: deviceManager.machine!.model.id,
      power: chosen.laser,
      light: laserMode.value?.source.code,
    })

  /** The result that a new test would replace. */
  const previousEffect = computed(() =>
    material.effects.find(
      (effect) => effect.laserMode.name === chosen.laser && effect.processingType.id === processingType.value.id,
    ),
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

  /** Fails, after the user was told why, when the cloud does not know the machine or the material. */
  async function load(id?: number): Promise<void> {
    const tell = (msg: string) => modal.showToast({ msg, icon: 'warning', duration: 3000 })
    try {
      const { machine, currentPower } = deviceManager
      const { deviceConfigList, laserConfigList, laserSourceConfigList } = await lists.initConfigData()
      device.value = deviceConfigList.find(({ code }) => code === machine?.model.productID)
      if (!device.value) throw new Error(UNKNOWN_DEVICE)
      const watts = [currentPower || machine?.model.defaultPower].flat().map(Number)
      const all = laserModesOf(device.value, laserConfigList, laserSourceConfigList, watts)
      const fitted = all.filter((mode) => watts.includes(mode.power.code))
      laserModes.value = fitted.length ? fitted : all
      chosen.laser = laserModes.value[0]?.name ?? ''
      if (id) Object.assign(material, readMaterial(await getCustomMaterialDetail(id), device.value.id, all))
    } catch (error) {
      if (!id || !(await materialStore.forgetDeleted(id, error)))
        tell((error as Error).message === UNKNOWN_DEVICE ? UNKNOWN_DEVICE : 'common.network_error_retry')
      throw error
    }
    try {
      await lists.initTemplateConfigData(device.value.id)
      hasTemplates.value = true
    } catch (error) {
      appLogger.warn('no templates of test cards', error)
    }
  }

  function describe(change: Partial<Pick<MaterialDraft, 'name' | 'thickness'>>): void {
    Object.assign(material, change)
  }

  function removeEffect(id: string): void {
    material.effects = material.effects.filter((effect) => effect.id !== id)
  }

  /** Keeps the result of a test in place of an older one of its kind. */
  function keepEffect({ image, points }: FoundGrid): void {
    const effect = {
      id: newId(),
      laserMode: laserMode.value!,
      processingType: processingType.value,
      matrixParams: matrix.value,
      previewImage: image,
      pointsData: points,
    }
    const index = previousEffect.value ? material.effects.indexOf(previousEffect.value) : material.effects.length
    material.effects[index] = effect
  }

  async function save(): Promise<boolean> {
    if (isSaving.value) return false
    isSaving.value = true
    try {
      const [effect] = material.effects
      const record = writeMaterial(material, {
        deviceId: device.value!.id,
        unnamed: UNNAMED[localization.local] ?? 'Unnamed material',
        cover: effect ? await uploadCover(effect.previewImage) : (material.images[0] ?? ''),
      })
      const saved = await (material.id ? updateCustomMaterial(record) : createCustomMaterial(record))
      material.id = Number(saved.id)
      materialStore.addSuccessCustomMaterialId.value = material.id
      const isFromHome = materialStore.isAddingFromHome.value
      modal.showToast({
        msg: isFromHome ? 'app_v2_1_x.when_selecting_material' : 'app_v2_1.saved',
        icon: 'success',
        duration: 3000,
      })
      await materialStore.updateLocalMaterialData(true)
      return true
    } catch (error) {
      appLogger.error('the material was not saved', error)
      modal.showToast({ msg: 'ipad.editor.save_fail', icon: 'error', duration: 3000 })
      return false
    } finally {
      isSaving.value = false
    }
  }

  return reactive({
    material,
    device,
    laserModes,
    laserMode,
    processTypes,
    processingType,
    speedRange,
    matrix,
    templates,
    chosen,
    previousEffect,
    isSaving,
    choose,
    adjustMatrix,
    createCard,
    load,
    describe,
    keepEffect,
    removeEffect,
    save,
  })
}
export type CustomMaterial = ReturnType<typeof useCustomMaterial>
