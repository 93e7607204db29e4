import { frameSubDeviceCommand } from '@/common/accessory-frame'
import { simulatedAccessories } from '@/common/simulation'
import type { CreateService } from '../bridge/service'

/** Whoever hears it says whether it runs or waits in its boot loader. */
const PROBE = [0xff, 0x10, 0]
const REFUSED = -1
const GRANTED = 2

/** The phone's Bluetooth: a desktop's own knows no accessories, so it leads to the simulated ones. */
export const createBluetoothService: CreateService = ({ emit, ownAddress, settings }) => {
  const { address, port } = simulatedAccessories(ownAddress)
  const radio = (path: string, options?: RequestInit) => fetch(`http://${address}:${port}/radio/${path}`, options)
  /** The link lasts as long as its request. */
  let link: AbortController | null = null

  function disconnect() {
    link?.abort()
    return true
  }

  async function connect(deviceId: number) {
    disconnect()
    const controller = new AbortController()
    const reply = await radio(`link?id=${Number(deviceId)}`, { signal: controller.signal }).catch(() => null)
    if (!reply?.ok) return false
    link = controller
    emit('qbluetooth', 'listenConnectStatus', true)
    const ended = () => {
      if (link !== controller) return
      link = null
      emit('qbluetooth', 'listenConnectStatus', false)
    }
    reply.text().then(ended, ended)
    return true
  }

  async function send(bytes: number[]) {
    if (!link) throw new Error('No accessory is connected')
    const reply = await radio('frame', { method: 'POST', body: Uint8Array.from(bytes) })
    const answer = new Uint8Array(await reply.arrayBuffer())
    if (!answer.length) throw new Error('The accessory does not answer')
    return [...answer]
  }

  /** The accessory says line by line how many percent it has written. */
  async function uploadFirmware(bytes: number[]) {
    if (!link) throw new Error('No accessory is connected')
    const reply = await radio('firmware', { method: 'POST', body: Uint8Array.from(bytes) })
    const decoder = new TextDecoder()
    for await (const chunk of reply.body!)
      for (const line of decoder.decode(chunk).trim().split('\n')) emit('qbluetooth', 'uploadFirmware', Number(line))
    return reply.ok
  }

  return {
    name: 'qbluetooth',
    methods: {
      startConnect: connect,
      reconnect: connect,
      disconnect,
      cancelScan: () => true,
      listenConnectStatus: () => true,
      isOpenBluetooth: () => settings.get('bluetooth.on', true),
      isGrantedBluetoothPermission: () =>
        settings.get('permission.bluetooth', 'granted') === 'granted' ? GRANTED : REFUSED,
      grantBluetoothPermission: () => settings.get('permission.bluetooth', 'granted') === 'granted',
      isBootloader: async () => (await send([...frameSubDeviceCommand(PROBE)]))[3] === 0,
      sendCmdData: send,
      uploadFirmware,
    },
    close: () => void disconnect(),
  }
}
