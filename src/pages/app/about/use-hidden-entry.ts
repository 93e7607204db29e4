import { useRouter } from 'vue-router'
import { onRepeated } from '@/common/timing'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'

const TAPS = 5
const TAP_TIME = 1000
const CODE_LENGTH = 8

/** Five quick taps and the code lead to the developer page, where the host knows such a code. */
export function useHiddenEntry() {
  const router = useRouter()
  const { modal } = services

  async function compare(code: string) {
    if (await DeApi.app.isDeveloperCode(code)) return void (await router.push('/local-debug'))
    modal.showToast({ msg: '密码错误', icon: 'error', duration: 3000 })
  }

  return onRepeated(TAPS, TAP_TIME, async () => {
    if (!(await DeApi.app.hasDeveloperCode())) return
    modal.showRenameModal({
      title: 'mobile.connect.placeholder_password',
      inputType: 'password',
      confirmTxt: 'common.msg.ok',
      maxLength: CODE_LENGTH,
      onConfirm: (code) => void compare(code),
    })
  })
}
