import { gLinkGlobal } from '@/app/bridge/platform'
import { DeApi } from '@/app/services/de-api'
import { grantLocation, PermissionQuestions, type PermissionQuestion } from '../connect/permission-questions'

/** From this version on Android asks for Bluetooth alone. */
const ANDROID_12 = 31
const REFUSED = -1
const STOPPED = 1

async function findMissing(): Promise<PermissionQuestion | 'requested' | undefined> {
  const { app, bluetooth, permission } = DeApi
  const isAndroid = gLinkGlobal.gLinkIsAndroid
  if (!isAndroid || (await app.getOsVersion()) < ANDROID_12) {
    if (!(await permission.isLocationOpen())) return 'locationOff'
    const isPrecise = (await grantLocation()) && (isAndroid || (await permission.isAccuracyLocationOpen()))
    if (!isPrecise) return 'preciseLocationOff'
  }
  const granted = await bluetooth.isGrantedBluetoothPermission()
  if (granted === STOPPED) return 'requested'
  if (granted === REFUSED && !(isAndroid && (await bluetooth.grantBluetoothPermission()))) return 'bluetoothRefused'
  return (await bluetooth.isOpenBluetooth()) ? undefined : 'bluetoothOff'
}

/** Asks the user for whatever the phone lacks to reach an accessory. */
export function createBluetoothCheck() {
  const questions = new PermissionQuestions()
  return () => questions.check(findMissing)
}
