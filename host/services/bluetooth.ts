import { decodeAccessoryFrame, frameSubDeviceCommand } from '@/common/accessory-frame'
import type { CreateService } from '../bridge/service'

const FIRMWARE_QUESTION = 'M99'
const UPLOAD_STEPS = 20
const STEP_TIME = 60
const REFUSED = -1
const GRANTED = 2

interface Accessory {
  deviceId: number
  type: number
  subType: number
  version: string
}

const bytesOf = (text: string) => [...Buffer.from(text)]

/**
 * Plays a fan, pump or purifier on the other side of a Bluetooth link, since a desktop's own Bluetooth knows none of
 * them. The setting "bluetooth.device" is the id of the one that is within reach; by default it is the one asked for.
 */
export const createBluetoothService: CreateService = ({ emit, settings }) => {
  let accessory: Accessory | null = null
  const versions = new Map<number, string>()

  function setConnected(found: Accessory | null) {
    if (Boolean(found) !== Boolean(accessory)) emit('qbluetooth', 'listenConnectStatus', Boolean(found))
    accessory = found
  }

  function connect(deviceId: number, type: number, subType: number) {
    const id = settings.get('bluetooth.device', deviceId)
    setConnected({ deviceId: id, type, subType, version: versions.get(id) ?? 'V40.213.001' })
    return true
  }

  function answer({ deviceId, type, subType, version }: Accessory, bytes: number[]): Uint8Array {
    const frame = decodeAccessoryFrame(Uint8Array.from(bytes))
    if (!frame) throw new Error('The command is no accessory frame')
    // Probes are shorter than commands; a boot loader would fill these two bytes with zeros.
    if (bytes.length < 8) return frameSubDeviceCommand([deviceId, 0x10, 1, 1])
    const command = frame.text.trim()
    const value = command === FIRMWARE_QUESTION ? version : `"SIM${deviceId}0001"`
    return frameSubDeviceCommand([deviceId, type, subType, 1, 0, ...bytesOf(`${command} ${value}`)])
  }

  return {
    name: 'qbluetooth',
    methods: {
      startConnect: connect,
      reconnect: connect,
      disconnect() {
        setConnected(null)
        return true
      },
      cancelScan: () => true,
      listenConnectStatus: () => true,
      isOpenBluetooth: () => settings.get('bluetooth.on', true),
      isGrantedBluetoothPermission: () =>
        settings.get('permission.bluetooth', 'granted') === 'granted' ? GRANTED : REFUSED,
      grantBluetoothPermission: () => settings.get('permission.bluetooth', 'granted') === 'granted',
      openBluetoothSettingsPage: () => true,
      isBootloader: () => false,
      sendCmdData(bytes: number[]) {
        if (!accessory) throw new Error('No accessory is connected')
        return [...answer(accessory, bytes)]
      },
      async uploadFirmware(bytes: number[]) {
        const target = accessory
        if (!target) throw new Error('No accessory is connected')
        for (let step = 1; step <= UPLOAD_STEPS; step++) {
          await new Promise((resolve) => setTimeout(resolve, STEP_TIME))
          if (accessory !== target) throw new Error('The accessory was disconnected')
          emit('qbluetooth', 'uploadFirmware', (step * 100) / UPLOAD_STEPS)
        }
        const named = /"version":\s*"([\d.]+)"/.exec(Buffer.from(bytes).toString('latin1'))
        if (named) versions.set(target.deviceId, 'V' + named[1])
        return true
      },
    },
  }
}
