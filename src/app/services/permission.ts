import { DFService } from '../bridge/service'
import { USER_LIMIT_MS } from './time-limits'

const ANSWER_LIMIT_MS = 600_000

export class PermissionService extends DFService {
  constructor() {
    super('qpermission')
  }

  private ask = (method: string) => (): Promise<boolean> => this.request(method, [], ANSWER_LIMIT_MS)

  isLocationOpen = this.ask('isLocationOpen')
  openLocationPage = this.ask('openLocationPage')
  isGrantedLocationPermission = this.ask('isGrantedLocationPermission')
  isAccuracyLocationOpen = this.ask('isAccuracyLocationOpen')
  grantLocationPermission = this.ask('grantLocationPermission')
  isGrantedInternetPermission = this.ask('isGrantedInternetPermission')
  grantInternetPermission = this.ask('grantInternetPermission')
  isGrantedCameraPermission = this.ask('isGrantedCameraPermission')
  grantCameraPermission = this.ask('grantCameraPermission')
  isGrantedPhotoPermission = this.ask('isGrantedPhotoPermission')
  grantPhotoPermission = this.ask('grantPhotoPermission')
  openAppPermissionPage = () => this.request('openAppPermissionPage', [], USER_LIMIT_MS)
}
