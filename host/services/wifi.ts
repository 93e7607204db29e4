import type { CreateService } from '../bridge/service'
import { askPanel, findSimulatedMachines } from './simulated-machines'

/** Every machine has this address in its own network. */
const HOTSPOT_MACHINE = '192.168.40.1'
const JOINED = -1
const REFUSED = 0
const CHECK_EVERY = 1000

/**
 * The phone's Wi-Fi, played with the networks of the simulated machines; the computer's own stays as it is. In a
 * machine's network that machine answers at the address that every one has there.
 */
export const createWifiService: CreateService = (context) => {
  const { redirectMachine, settings } = context
  // Some machines take a blank for the end of the name.
  const home = () => settings.get('wifiName', 'HomeNetwork')
  let joined: string | null = null
  let watch: NodeJS.Timeout | undefined

  function goHome() {
    clearInterval(watch)
    redirectMachine(HOTSPOT_MACHINE, null)
    joined = null
  }

  const isAdmitted = async (address: string, password: string) =>
    (await askPanel(context, address, 'join', { password })).json().catch(() => false)

  async function connectWifi(name: string, password: string) {
    if (name === home()) {
      goHome()
      return JOINED
    }
    const machine = (await findSimulatedMachines(context)).find(({ hotspot }) => hotspot.name === name)
    if (!machine || !(await isAdmitted(machine.address, password))) return REFUSED
    goHome()
    redirectMachine(HOTSPOT_MACHINE, machine.address)
    joined = name
    // A network that closes, or has another password now, drops the phone.
    watch = setInterval(async () => {
      const stays = await isAdmitted(machine.address, password).catch(() => false)
      if (!stays && joined === name) goHome()
    }, CHECK_EVERY)
    return JOINED
  }

  async function getWifiList() {
    const machines = await findSimulatedMachines(context)
    const hotspots = machines
      .filter(({ state, hotspot }) => state !== 'off' && hotspot.isOpen)
      .map(({ hotspot }) => ({ ssid: hotspot.name, hasPassword: hotspot.hasPassword, level: -45 }))
    return JSON.stringify([{ ssid: home(), hasPassword: true, level: -40 }, ...hotspots])
  }

  const isOn = () => settings.get('wifiOn', true)
  return {
    name: 'qwifi',
    methods: {
      connectWifi,
      getWifiList,
      getWifiName: () => (isOn() ? (joined ?? home()) : ''),
      isWifiOpen: isOn,
      isWifiTurnOn: isOn,
      checkInternetConnectReachable: () => true,
    },
    close: goHome,
  }
}
