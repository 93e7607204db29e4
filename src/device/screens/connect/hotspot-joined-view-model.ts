/*
 * Reads the name of the network that the phone has joined and works out from it which machine
 * opened that network. A permission check can come first and asks the user about what is missing;
 * reading the name then fills the state with the model's word, its id and the rest of the name, or
 * with empty strings. Connecting is left to the screen, which gets the machine's fixed address as
 * an effect, after a connection to a different machine has been closed.
 */
import { sleep } from '@/common/timing'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getCloudLinks } from '@/app/cloud/config'
import { openBrowser } from '@/app/open-browser'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { BaseViewModel } from '@/app/view-model'
import {
  CheckJoinedHotspotPermissionEvent,
  ConnectJoinedHotspotEvent,
  GetJoinedHotspotNameEvent,
  GoToConnectHotspotEvent,
  JoinedHotspotConnectedEvent,
  OpenHotspotMoreInfoEvent,
} from '../../connect-events'
import { connectKind } from '../../connect-kind'
import { countHotspotConnection, HOTSPOT_DEVICE_IP, HOTSPOT_SSID_V2_PATTERN, modelOfWord } from '../../hotspot'
import { grantLocation, PermissionQuestions } from './permission-questions'

interface JoinedState {
  isOpenLocationPermission: boolean
  /** The word for the model. */
  productType: string
  extId: string
  /** Name that tells the network from those of the model's other machines. */
  hotspotName: string
}

/** A phone that has just joined may still name the network before. */
const NAME_DELAY = 800
/**
 * Spread over the state as a whole, so that no part of a former network stays beside a new one.
 */
const NOTHING = { productType: '', extId: '', hotspotName: '' }

/** Recognises the machine whose network the user has joined in the phone's settings. */
export class HotspotJoinedViewModel extends BaseViewModel<JoinedState, { connectDeviceByIp: { ip: string } }> {
  private readonly questions = new PermissionQuestions()

  protected createState(): JoinedState {
    return { isOpenLocationPermission: false, ...NOTHING }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(CheckJoinedHotspotPermissionEvent, this.checkPermission)
    this.registerEventHandler(GetJoinedHotspotNameEvent, this.getHotspotName)
    this.registerEventHandler(ConnectJoinedHotspotEvent, this.connectDevice)
    this.registerEventHandler(JoinedHotspotConnectedEvent, countHotspotConnection)
    this.registerEventHandler(OpenHotspotMoreInfoEvent, () => openBrowser(getCloudLinks().hotspotHelp))
    this.registerEventHandler(GoToConnectHotspotEvent, () => {
      sensorsTrack('buttonClick', { elementId: 'gotoConnect', pageName: 'hotspot' })
      return DeApi.permission.openAppPermissionPage()
    })
  }

  private async checkPermission(): Promise<void> {
    const { permission } = DeApi
    // The first thing missing ends the check, so the user gets one question at a time. 'requested'
    // opens no question.
    await this.questions.check(async () => {
      if (!(await permission.isLocationOpen())) return 'locationServices'
      if (!(await permission.isGrantedLocationPermission()))
        return (await permission.grantLocationPermission()) ? 'requested' : 'locationRefused'
      return (await permission.isAccuracyLocationOpen()) ? undefined : 'preciseLocationOff'
    })
  }

  private async getHotspotName(): Promise<void> {
    const isOpenLocationPermission = await grantLocation()
    let name = (isOpenLocationPermission && (await DeApi.wifi.getWifiName())) || ''
    // Only a name that already looks like a machine's is read twice; any other is taken as it is
    // and clears the fields.
    if (HOTSPOT_SSID_V2_PATTERN.test(name)) {
      await sleep(NAME_DELAY)
      name = await DeApi.wifi.getWifiName()
    }
    // `start` is all the text that the pattern matched and `productType` its first group. With a
    // match of 5 characters in a name of 9, `hotspotName` is the last 4. A word without a model
    // leaves all three fields empty.
    const [start, productType] = HOTSPOT_SSID_V2_PATTERN.exec(name) ?? []
    const extId = modelOfWord(productType)
    const about =
      start && productType && extId ? { productType, extId, hotspotName: name.slice(start.length) } : NOTHING
    this.updateState({ isOpenLocationPermission, ...about })
  }

  private async connectDevice(): Promise<void> {
    const { deviceManager, deviceService } = services
    if (deviceManager.connected) {
      const found = await deviceService.getInfoByIp(HOTSPOT_DEVICE_IP)
      // In every such network the machine has the same address: the connection may be to another one.
      const isOther = !!found?.snCode && found.snCode !== deviceManager.deviceInfo.snCode
      // Equal serial numbers, or no answer with a serial number, keep the running connection, and
      // `connectKind` stays as it was. Connected to A and finding B goes on below, where A is
      // closed before the address is handed out.
      if (!isOther) return this.sendEffect({ connectDeviceByIp: { ip: HOTSPOT_DEVICE_IP } })
      deviceManager.closeConnect(deviceManager.currentInstanceId)
    }
    connectKind.type = 'hotspot'
    this.sendEffect({ connectDeviceByIp: { ip: HOTSPOT_DEVICE_IP } })
  }
}
