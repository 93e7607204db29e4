import { computed, reactive, ref } from 'vue'
import { newId } from '@/common/ids'
import { getCustomMaterialDetail } from '@/app/cloud/endpoints'
import { services } from '@/app/services'
import { readMaterial, type MaterialDraft } from './material-record'
import type { FoundGrid } from './photo'
import { saveMaterial } from './save-material'
import type { TestCard } from './test-card'
import { loadLasers, loadTemplates, UNKNOWN_DEVICE, useTestChoice } from './test-choice'

/** A material that the user makes, with what is chosen for its next test. */
export function useCustomMaterial() {
  const material = reactive<MaterialDraft>({ name: '', thickness: null, images: [], effects: [], others: [] })
  const choice = useTestChoice()
  const { device, laserMode, processingType, chosen, matrix } = choice
  const isSaving = ref(false)

  /** The result that a new test would replace. */
  const previousEffect = computed(() =>
    material.effects.find(
      (effect) => effect.laserMode.name === chosen.laser && effect.processingType.id === processingType.value.id,
    ),
  )

  /** Fails, after the user was told why, when the cloud does not know the machine or the material. */
  async function load(id?: number): Promise<void> {
    try {
      const { device, modes } = await loadLasers(choice)
      if (id) Object.assign(material, readMaterial(await getCustomMaterialDetail(id), device.id, modes))
    } catch (error) {
      if (!id || !(await services.materialStore.forgetDeleted(id, error))) showLoadFailure(error as Error)
      throw error
    }
    await loadTemplates(choice)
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

  async function createCard(): Promise<TestCard> {
    return { ...(await choice.createCard()), thickness: material.thickness }
  }

  async function save(): Promise<boolean> {
    if (isSaving.value) return false
    isSaving.value = true
    try {
      return await saveMaterial(material, device.value!)
    } finally {
      isSaving.value = false
    }
  }

  return reactive({
    ...choice,
    material,
    previousEffect,
    isSaving,
    load,
    describe,
    createCard,
    keepEffect,
    removeEffect,
    save,
  })
}
export type CustomMaterial = ReturnType<typeof useCustomMaterial>

function showLoadFailure({ message }: Error): void {
  const msg = message === UNKNOWN_DEVICE ? UNKNOWN_DEVICE : 'common.network_error_retry'
  services.modal.showToast({ msg, icon: 'warning', duration: 3000 })
}
