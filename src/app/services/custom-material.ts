import { DFService } from '../bridge/service'

/** The host's store of materials, and its camera for their pictures. Records travel as JSON text. */
export class CustomMaterialService extends DFService {
  constructor() {
    super('custom-material')
  }

  /** Photographs what this machine has burnt last. */
  takePicture = (serialNumber: string) => this.request<string>('takePicture', [serialNumber])
  cropImage = (path: string) => this.request<string>('cropImage', [path])
  getAllOfficeMaterialIdAndUpdateAt = (isCustom: unknown) =>
    this.request('getAllOfficeMaterialIdAndUpdateAt', [isCustom])
  getMaterialByProductId = (productId: unknown, isCustom: unknown) =>
    this.request<string>('getMaterialByProductId', [productId, isCustom])
  getMaterialByMaterialId = (id: unknown) => this.request('getMaterialByMaterialId', [id])
  addMaterial = (records: string) => this.request('addMaterial', [records])
  updateMaterial = (records: string) => this.request('updateMaterial', [records])
  deleteMaterial = (id: unknown) => this.request('deleteMaterial', [id])
  deleteAllMaterial = (isCustom: unknown) => this.request('deleteAllMaterial', [isCustom])
  updateUseTime = (id: unknown) => this.request('updateUseTime', [id])
}
