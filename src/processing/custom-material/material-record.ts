import { newId } from '@/common/ids'
import type { CloudMaterial } from '@/app/cloud/endpoints'
import type { MatrixParams } from '../materials/config-lists'
import type { Box } from './find-grid'
import { PROCESS_TYPES, type LaserMode, type ProcessType } from './laser-modes'

/** Result of a test card on a material: its look at all powers and speeds, in one way of burning. */
export interface MaterialEffect {
  id: string
  laserMode: LaserMode
  processingType: ProcessType
  matrixParams: MatrixParams
  previewImage: string
  pointsData: Box[]
}

export interface MaterialDraft {
  id?: number
  name: string
  thickness: number | null
  images: string[]
  effects: MaterialEffect[]
  /** Results of other models, which go back as they came. */
  others: any[]
}

const FLAT_BED = 128
const isSame = (a: unknown, b: unknown) => String(a) === String(b)

export const paraMatrixOf = ({ matrixParams, previewImage, pointsData }: Omit<MaterialEffect, 'id'>) => ({
  minPower: matrixParams.powerRange.min,
  maxPower: matrixParams.powerRange.max,
  minSpeed: matrixParams.speedRange.min,
  maxSpeed: matrixParams.speedRange.max,
  row: matrixParams.row,
  col: matrixParams.col,
  frontImg: previewImage,
  matrixPoint: pointsData,
})

function readEffect(values: any, deviceId: number, modes: readonly LaserMode[]): MaterialEffect | undefined {
  const { paraMatrix: matrix } = values
  const laserMode = modes.find(
    ({ power, source }) => isSame(power.id, values.laserPowerId) && isSame(source.id, values.laserSourceId),
  )
  const processingType = PROCESS_TYPES.find(({ id }) => isSame(id, values.processingTypeId))
  if (!isSame(values.deviceModeId, deviceId) || !laserMode || !processingType || !matrix) return undefined
  const { row, col, minPower, maxPower, minSpeed, maxSpeed, frontImg = '', matrixPoint = [] } = matrix
  const matrixParams = {
    row,
    col,
    powerRange: { min: minPower, max: maxPower },
    speedRange: { min: minSpeed, max: maxSpeed },
  }
  return { id: newId(), laserMode, processingType, matrixParams, previewImage: frontImg, pointsData: matrixPoint }
}

export function readMaterial(record: CloudMaterial, deviceId: number, modes: readonly LaserMode[]): MaterialDraft {
  const { id, name, thickness, images = [], machineParas = [] } = record
  const draft: MaterialDraft = {
    id: Number(id),
    name: name?.zh ?? '',
    thickness: thickness || null,
    images,
    effects: [],
    others: [],
  }
  for (const values of machineParas) {
    const effect = readEffect(values, deviceId, modes)
    if (effect) draft.effects.push(effect)
    else draft.others.push(values)
  }
  return draft
}

/** What the cloud keeps of a material. */
export const writeMaterial = (
  draft: MaterialDraft,
  { deviceId, unnamed, cover }: { deviceId: number; unnamed: string; cover: string },
): CloudMaterial => ({
  ...(draft.id && { id: draft.id }),
  name: { zh: draft.name || unnamed, en: draft.name || unnamed },
  ...(draft.thickness && { thickness: draft.thickness }),
  recommendMaterials: '',
  images: [cover],
  machineParas: [
    ...draft.effects.map((effect) => ({
      deviceModeId: deviceId,
      laserPowerId: effect.laserMode.power.id,
      processingModeId: FLAT_BED,
      processingTypeId: effect.processingType.id,
      laserSourceId: effect.laserMode.source.id,
      repeat: 1,
      paraMatrix: paraMatrixOf(effect),
    })),
    ...draft.others,
  ],
})
