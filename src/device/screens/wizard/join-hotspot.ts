import { sleep } from '@/common/timing'
import { DeApi } from '@/app/services/de-api'
import { ConnectHotspotEvent, GetHotspotNameByConfigNetEvent } from '../../connect-events'
import { isHotspotOf } from '../../hotspot'
import type { DeviceConfigCard } from '../../types'
import type { WifiDirectAndroidViewModel } from '../connect/wifi-direct-android-view-model'

const LOOK_EVERY = 2000
/** The phone needs a moment until the new network carries anything. */
const SETTLING_TIME = 500

/** Waits for the model's own network and joins the strongest one. One with a password is left to the user. */
export async function joinHotspot(
  hotspots: WifiDirectAndroidViewModel,
  card: DeviceConfigCard,
  signal: AbortSignal,
): Promise<boolean> {
  while (!signal.aborted) {
    await hotspots.sendEvent(new GetHotspotNameByConfigNetEvent())
    const [strongest] = hotspots.uiState.hotspotList
      .filter(({ ssid }) => isHotspotOf(card, ssid))
      .sort((a, b) => b.level - a.level)
    if (strongest?.hasPassword) return false
    if (strongest && !signal.aborted) {
      await hotspots.sendEvent(new ConnectHotspotEvent(strongest.ssid, ''))
      await sleep(SETTLING_TIME)
      return isHotspotOf(card, await DeApi.wifi.getWifiName())
    }
    await sleep(LOOK_EVERY)
  }
  return false
}
