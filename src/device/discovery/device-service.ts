import { shallowRef } from 'vue'
import { CONNECT_TYPE, type ConnectType } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import type { SerialPortInfo } from '@/app/services/serial'
import type { MachineLink } from '../links/machine-link'
import { NetServer } from '../links/net-server'
import { SERIAL_BAUD_RATE, SerialDevice } from '../links/serial-device'
import type { DiscoveredDevice, ExtensionEntry, UsedDeviceRecord, UsedDevices } from '../types'
import { connectedHistory } from './connected-history'
import { describeMachine, detectModel } from './detect-model'
import { probeMachine } from './probe'
import type { UsedDeviceFile } from './used-devices'
import { USB_NETWORK_IPS, WifiScan, type FoundAddress } from './wifi-scan'

/** A machine on a direct network cable. */
const ETH_DEVICE_IP = '169.254.2.1'

const SERIAL_VENDOR_IDS = ['1a86', '28e9']
const SERIAL_PRODUCT_IDS = ['7523', '018a']
const VERSION_WAIT = 1500

interface Options {
  /** The models that are known. */
  extensions(): readonly ExtensionEntry[]
  usedDeviceFile: UsedDeviceFile
}

const isMachinePort = ({ vendorId = '', productId = '' }: SerialPortInfo) =>
  SERIAL_VENDOR_IDS.includes(vendorId.toLowerCase()) && SERIAL_PRODUCT_IDS.includes(productId.toLowerCase())

/** Finds machines, opens links to them, and remembers which were used. */
export class DeviceService {
  /** Hears of a link a moment after it has stopped being open. */
  onLinkClosed: (connectIdentity: string) => void = () => {}
  private readonly links = new Map<string, MachineLink>()
  private readonly devices = shallowRef<UsedDevices>({})
  private readonly scan = new WifiScan(DeApi.discovery, async (ip, signal) => {
    // A browser asks few addresses at once; the host knows quickly where nobody is.
    const isThere = await DeApi.discovery.canConnect(ip)
    return isThere && !signal.aborted ? probeMachine(ip, signal) : null
  })

  constructor(private readonly options: Options) {}

  get usedDeviceFile(): UsedDeviceFile {
    return this.options.usedDeviceFile
  }

  getDevice(identity: string): MachineLink | undefined {
    return this.links.get(identity)
  }

  // Searching

  async wifiList({ onDiscover }: { onDiscover?: (device: DiscoveredDevice) => void } = {}): Promise<
    DiscoveredDevice[]
  > {
    const found: DiscoveredDevice[] = []
    try {
      await this.scan.run((machine) => {
        const device = this.registerMachine(machine, CONNECT_TYPE.WIFI)
        if (!device) return
        found.push(device)
        onDiscover?.(device)
      })
      return found
    } catch (error) {
      appLogger.error('search failed', error)
      return []
    }
  }

  stopWifiList(): void {
    this.scan.stop()
  }

  /** The machine at an address, with a link that is not open yet. */
  async ipDirectly(ip: string, type: ConnectType = CONNECT_TYPE.WIFI): Promise<DiscoveredDevice | null> {
    const machine = await probeMachine(ip)
    return (machine && this.registerMachine(machine, type)) ?? null
  }

  /** The machine at an address with all that it says of itself. */
  async getInfoByIp(ip: string): Promise<DiscoveredDevice | undefined> {
    const machine = await probeMachine(ip)
    const model = machine && this.modelOf(machine.version)
    return model ? describeMachine(model, machine) : undefined
  }

  async ethList(): Promise<DiscoveredDevice[]> {
    return this.askAddresses([ETH_DEVICE_IP], CONNECT_TYPE.ETH)
  }

  async usbList(exclude: readonly string[] = []): Promise<DiscoveredDevice[]> {
    const cabled: DiscoveredDevice[] = []
    for (const { path } of await this.ports(exclude)) {
      try {
        const device = await this.serialDirectly(path)
        if (device) cabled.push(device)
      } catch (error) {
        appLogger.warn('port not read', path, error)
      }
    }
    const addresses = USB_NETWORK_IPS.filter((ip) => !exclude.includes(ip))
    return [...cabled, ...(await this.askAddresses(addresses, CONNECT_TYPE.USB))]
  }

  /** Serial ports that belong to machines. */
  ports(exclude: readonly string[] = []): Promise<SerialPortInfo[]> {
    return DeApi.serial.list((port) => isMachinePort(port) && !exclude.includes(port.path))
  }

  /** Opens a port and asks what is at its other end; a port without a known machine is closed again. */
  async serialDirectly(path: string): Promise<DiscoveredDevice | null> {
    const old = this.links.get(path)
    old?.destroyWorker(true)
    if (old instanceof SerialDevice) await old.closed
    const link = await new SerialDevice({ path, baudRate: SERIAL_BAUD_RATE }).init()
    let model: ExtensionEntry | undefined
    try {
      appLogger.debug('=> port isOpen', link.isOpen)
      if (!link.isOpen) throw new Error('port is not open')
      const ask = (command: string) => link.getData(command, [], VERSION_WAIT)
      const [version, name] = await Promise.all([ask('M99'), ask('M100')])
      model = this.modelOf(version)
      if (!model) return null
      const about = { id: path, port: path, name, product: model.extId, version, type: CONNECT_TYPE.SERIAL }
      link.productData = { ...model, ...about }
      this.links.set(path, link)
      return link.productData
    } finally {
      if (!model) link.destroyWorker(true)
    }
  }

  // Connecting

  /** Opens a new link to the address, in place of the one that there was. */
  async getById(ip: string, useSocket = true, hasHeartbeat = false): Promise<MachineLink | undefined> {
    this.links.get(ip)?.destroyWorker(true)
    await this.ipDirectly(ip)
    const link = this.links.get(ip)
    if (!(link instanceof NetServer)) return undefined
    if (!link.isOpen) {
      // Only a socket carries a heartbeat; without one the ping is all that tells of the machine.
      const isHeartbeat = useSocket && hasHeartbeat
      DeApi.ping.isIgnorePingResult(isHeartbeat, ip)
      await link.setup(useSocket, isHeartbeat)
    }
    return link
  }

  async getByPort(path: string): Promise<MachineLink | undefined> {
    // A port that was just found is open already.
    if (!this.links.get(path)?.isOpen) await this.serialDirectly(path)
    return this.links.get(path)
  }

  closeConnect = (identity: string): void => {
    const link = this.links.get(identity)
    if (link?.isOpen) link.close()
  }

  // Used machines

  /** The used machines as they were last read or written. Reactive. */
  get usedDevices(): UsedDevices {
    return this.devices.value
  }

  async getUsedDevices(): Promise<UsedDevices> {
    this.devices.value = await this.options.usedDeviceFile.getUsedDevices()
    return this.devices.value
  }

  addDevice = async (record: UsedDeviceRecord): Promise<UsedDevices> => {
    if (record.extId) connectedHistory.add(record)
    return this.keep(this.options.usedDeviceFile.addDevice(record))
  }

  removeDevice(key: string): Promise<UsedDevices> {
    return this.keep(this.options.usedDeviceFile.removeDevice(key))
  }

  /**
   * Takes over what was written. Nobody waits for it; a failure leaves the file and what is known of it as they were.
   */
  private async keep(change: Promise<UsedDevices>): Promise<UsedDevices> {
    try {
      this.devices.value = await change
    } catch (error) {
      appLogger.error('used devices not written', error)
    }
    return this.devices.value
  }

  private modelOf(version: unknown): ExtensionEntry | undefined {
    return detectModel(this.options.extensions(), version)
  }

  private async askAddresses(addresses: readonly string[], type: ConnectType): Promise<DiscoveredDevice[]> {
    return (await Promise.all(addresses.map((ip) => this.ipDirectly(ip, type)))).filter((device) => device !== null)
  }

  private registerMachine(machine: FoundAddress, type: ConnectType): DiscoveredDevice | undefined {
    const { ip, name, version } = machine
    const model = this.modelOf(version)
    if (!model) return undefined
    const device = describeMachine(model, { ip, name, version: version! }, type)
    const open = this.links.get(ip)
    // A search that meets a connected machine must not forget its link.
    if (open?.isOpen) open.productData = device
    else {
      const link = new NetServer(ip, (identity) => this.onLinkClosed(identity))
      link.productData = device
      this.links.set(ip, link)
    }
    return device
  }
}
