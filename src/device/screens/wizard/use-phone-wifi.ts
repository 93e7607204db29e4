import { onBeforeUnmount, onMounted } from 'vue'
import { createInterval } from '@/common/timing'
import { LMRActivityStateListener } from '@/app/activity'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { gLinkGlobal } from '@/app/bridge/platform'
import { DeApi } from '@/app/services/de-api'
import { grantLocation, PermissionQuestions } from '../connect/permission-questions'

const ACTIVITY = 'new-device-wifi'
const LOOK_EVERY = 1200

/**
 * Reads again and again in which network the phone is, as long as the step is shown. Phones tell it only with the
 * location: without that the user is asked, and once more whenever he comes back.
 */
export function usePhoneWifi(read: () => unknown): void {
  const questions = new PermissionQuestions()
  const { permission } = DeApi
  const findMissing = async () => {
    if (!(await permission.isLocationOpen())) return 'locationOff'
    if (!(await grantLocation())) return 'locationRefused'
    const isPrecise = gLinkGlobal.gLinkIsAndroid || (await permission.isAccuracyLocationOpen())
    return isPrecise ? undefined : 'preciseLocationOff'
  }
  const check = () =>
    void questions.check(async () => {
      const missing = await findMissing()
      if (missing) sensorsTrack('dialogShow', { name: 'abGetCurrentWIFI' })
      return missing
    })

  const timer = createInterval(read, LOOK_EVERY)
  onMounted(() => {
    check()
    read()
    timer.start()
    LMRActivityStateListener.add(ACTIVITY, check)
  })
  onBeforeUnmount(() => {
    timer.stop()
    LMRActivityStateListener.remove(ACTIVITY)
  })
}
