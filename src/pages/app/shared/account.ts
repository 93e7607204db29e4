import { computed } from 'vue'
import type { UserInfo } from '@/app/account/passport-types'
import { services } from '@/app/services'

/** The user's record, empty until it has come; nothing while nobody is signed in. */
export function useAccount() {
  const { uToken, userInfo } = services.userCenterManager
  return computed<Partial<UserInfo> | undefined>(() => (uToken.value ? { ...userInfo.value } : undefined))
}
