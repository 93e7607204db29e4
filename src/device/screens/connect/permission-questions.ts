import { DeApi } from '@/app/services/de-api'
import { NativeApi } from '@/app/services/native-api'
import { services } from '@/app/services'

const LAYER = 5010

const openLocationPage = () => DeApi.permission.openLocationPage()
const openAppPage = () => DeApi.permission.openAppPermissionPage()

const LOCATION = { title: 'app_v2_2.unable_access_location', content: 'app_v2_2.lmr_connect_device' }

/**
 * Questions about what is missing for reading the names of networks, with the page of the phone's settings where it can
 * be put right.
 */
const QUESTIONS = {
  locationOff: { ...LOCATION, open: openLocationPage },
  locationRefused: { ...LOCATION, open: openAppPage },
  wifiOff: { title: 'app_v2_2.wi_fi_not', content: 'app_v2_2.turn_wi_fi', open: () => NativeApi.openWifiPage() },
  locationServices: { title: '', content: 'app_v2_2.enable_location_services', open: openLocationPage },
  preciseLocationOff: {
    title: 'app_v2_2.precise_location_access',
    content: 'app_v2_2.precise_location_access_1',
    open: openAppPage,
  },
  bluetoothRefused: {
    title: 'app_v2_2_1.enable_bluetooth_permissions',
    content: 'app_v2_2_1.lmr_requires_bluetooth',
    open: openAppPage,
  },
  bluetoothOff: {
    title: 'app_v2_2_1.lmr_connect_accessories',
    content: 'app_v2_2_1.connect_device_turning',
    open: async () => DeApi.bluetooth.openBluetoothSettingsPage(),
  },
  cameraRefused: {
    title: 'mobile.toast.camera_not_authorized',
    content: 'mobile.toast.camera_not_authorized_text',
    open: openAppPage,
  },
}

export type PermissionQuestion = keyof typeof QUESTIONS

/** Screens check again and again: while a question is open or a check runs, another one does nothing. */
export class PermissionQuestions {
  private isBusy = false
  private isAsking = false

  /** `find` names what is missing; answers true when that is nothing, and nothing when the check was left out. */
  async check(find: () => Promise<PermissionQuestion | 'requested' | undefined>): Promise<boolean | undefined> {
    if (this.isBusy || this.isAsking) return undefined
    this.isBusy = true
    try {
      const missing = await find()
      if (missing && missing !== 'requested') this.ask(missing)
      return !missing
    } finally {
      this.isBusy = false
    }
  }

  private ask(question: PermissionQuestion): void {
    const { title, content, open } = QUESTIONS[question]
    this.isAsking = true
    const settle = () => {
      this.isAsking = false
    }
    services.modal.showTipModal({
      title,
      content,
      hasClose: false,
      hasCancel: true,
      popZIndex: LAYER,
      confirmTxt: 'mobile.common.go_to_setting',
      cancelTxt: 'mobile.common.cancel',
      onCancel: settle,
      onConfirm() {
        settle()
        void open()
      },
    })
  }
}

/** Asks for the location, without which a phone tells no network's name. */
export const grantLocation = async (): Promise<boolean> =>
  (await DeApi.permission.isGrantedLocationPermission()) || DeApi.permission.grantLocationPermission()
