import type { CreateService } from '../bridge/service'
import { askPanel, findSimulatedMachines } from './simulated-machines'

/** Every machine has this address in its own network. */
const HOTSPOT_MACHINE = '192.168.40.1'
const JOINED = -1
const REFUSED = 0

/**
 * The phone's Wi-Fi, played with the networks of the simulated machines; the computer's own stays as it is. In a
 * machine's network that machine answers at the address that every one has there.
 */
export const createWifiService: CreateService = (context) => {
  const { redirectMachine, settings } = context
  const home = () => settings.get('wifiName', 'Home network')
  let joined: string | null = null

  async function connectWifi(name: string, password: string) {
    if (name === home()) {
      redirectMachine(HOTSPOT_MACHINE, null)
      joined = null
      return JOINED
    }
    const machine = (await findSimulatedMachines(context)).find(({ hotspot }) => hotspot.name === name)
    if (!machine || !(await (await askPanel(context, machine.address, 'join', { password })).json())) return REFUSED
    redirectMachine(HOTSPOT_MACHINE, machine.address)
    joined = name
    return JOINED
  }

  async function getWifiList() {
    const machines = await findSimulatedMachines(context)
    const hotspots = machines
      .filter(({ state }) => state !== 'off')
      .map(({ hotspot }) => ({ ssid: hotspot.name, hasPassword: hotspot.hasPassword, level: -45 }))
    return JSON.stringify([{ ssid: home(), hasPassword: true, level: -40 }, ...hotspots])
  }

  return {
    name: 'qwifi',
    methods: {
      connectWifi,
      getWifiList,
      getWifiName: () => joined ?? home(),
      isWifiOpen: () => settings.get('wifiOn', true),
      isWifiTurnOn: () => settings.get('wifiOn', true),
      checkInternetConnectReachable: () => true,
      openWifiPage: () => true,
    },
  }
}
