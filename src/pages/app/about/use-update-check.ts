import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue'
import { services } from '@/app/services'
import { CheckAppVersionEvent, OpenAppUpdateUrlEvent } from '@/app/settings/events'
import { useOnline } from '../shared/online'
import type { SettingViewModel } from '../settings/setting-view-model'

/** Looks for a newer application while the calling page is open. */
export function useUpdateCheck(settings: SettingViewModel) {
  const { modal } = services
  const isOnline = useOnline()
  const isChecking = ref(true)
  const result = computed(() => settings.uiState.checkUpdateResult)
  const newestVersion = computed(() => result.value?.latestVersion)
  const hasFailed = computed(() => !isOnline.value || !!result.value?.isRequestedError)

  const note = computed(() => {
    if (isChecking.value || !isOnline.value) return ''
    if (newestVersion.value) return 'mobile.about.need_update'
    return hasFailed.value ? 'mobile.common.check_update_fail' : 'mobile.about.not_update'
  })

  const tellFailure = () =>
    modal.showToast({ msg: 'mobile.common.check_update_fail', icon: 'error', uniqueId: 'app_upload_error' })

  async function check() {
    isChecking.value = true
    try {
      await settings.sendEvent(new CheckAppVersionEvent(false))
    } finally {
      isChecking.value = false
    }
  }

  let isOpen = true
  onMounted(() => {
    if (!isOnline.value) tellFailure()
    void check()
  })
  onBeforeUnmount(() => {
    isOpen = false
  })
  watch(isOnline, (isBack) => (isBack ? check() : tellFailure()))

  /** Leads to the newer application, or looks for one again. */
  async function update() {
    if (newestVersion.value) return settings.sendEvent(new OpenAppUpdateUrlEvent())
    if (isChecking.value) return
    await check()
    if (!isOpen || newestVersion.value) return
    if (hasFailed.value) tellFailure()
    else modal.showToast({ msg: 'mobile.common.app_latest', uniqueId: 'app_latest_version' })
  }

  return { newestVersion, note, update }
}
