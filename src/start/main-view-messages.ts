import { watch } from 'vue'
import type { Router } from 'vue-router'
import { isPad } from '@/kit'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'

const openTraining = () => void services.userCenterManager.openSafeRule()

function showLearningGuide(router: Router): void {
  const text = 'ipad.safety.safety_training_tip_new'
  if (isPad()) {
    const toast = services.modal.showToast({
      icon: 'warning',
      type: 'html',
      msg: text,
      linkTips: 'ipad.safety.click_to_learning',
      openCb: openTraining,
      duration: 0,
      closeable: true,
    })
    // On other pages the toast would lie over what is explained there.
    watch(
      () => router.currentRoute.value.path,
      () => toast.close(),
      { once: true },
    )
  } else
    services.modal.showTipModal({
      title: 'ipad.safety.safety_title',
      content: text,
      confirmTxt: 'ipad.safety.training',
      cancelTxt: 'device.common.cancel',
      hasClose: false,
      onConfirm: openTraining,
    })
}

/** The dialog in which a machine is connected would cover it. */
const afterConnecting = (show: () => void) => () => {
  const { flags } = services.taskListManager
  if (flags.enabledAutoJump) show()
  else watch(() => flags.enabledAutoJump, show, { once: true })
}

function describeProject() {
  const { currentId, currentFileId, currentName } = services.projectStore
  return { url: `${currentId}_${currentFileId}`, fileName: currentName }
}

/** Answers what screens and extensions post to the main view. */
export function answerMainViewMessages(router: Router): void {
  const answers = new Map<string, (data: any) => unknown>([
    ['showLearningGuide', afterConnecting(() => showLearningGuide(router))],
    ['GetProcessTaskInfo', (task) => services.taskListManager.updateProcessInfo(task)],
    ['closeConnect', (address: string) => services.deviceService.closeConnect(address)],
    ['GetTabInfo', describeProject],
  ])
  DeApi.setPostMessageToMainHook((name, data) => {
    // Names come with the view that they are for, as in "COMMON_VIEW:GetTabInfo".
    const colon = name.indexOf(':')
    return answers.get(colon > 0 ? name.slice(colon + 1) : name)?.(data)
  })
}
