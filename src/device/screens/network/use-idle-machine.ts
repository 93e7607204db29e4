import { ref } from 'vue'
import { services } from '@/app/services'
import { instanceIdOf, partingChecks, passChecks, Refused } from '@/extension-framework'

/** The machine leaves its network a moment after its answer. */
const LEAVING_MS = 3000

/** What changes the machine's network cuts the connection: the machine must be idle, and the user must agree. */
export function useIdleMachine() {
  const { deviceManager, modal } = services
  const isSending = ref(false)

  /** A machine that is busy has said so, one that does not answer has not. */
  async function isIdle(): Promise<boolean> {
    isSending.value = true
    try {
      const { machine } = deviceManager
      if (machine) await passChecks(machine, partingChecks(machine))
      return !!machine
    } catch (refusal) {
      if (!(refusal instanceof Refused)) modal.showToast({ msg: 'common.network_error', icon: 'error' })
      return false
    } finally {
      isSending.value = false
    }
  }

  /** Sends once: only a machine that refused can be asked again. */
  async function send(request: () => Promise<{ isDone: boolean; msg: string }>, leave: () => unknown): Promise<void> {
    isSending.value = true
    const { isDone, msg } = await request()
    modal.showToast({ msg, icon: isDone ? 'success' : 'error' })
    if (isDone) setTimeout(leave, LEAVING_MS)
    else isSending.value = false
  }

  /** Closes the connection over which the machine was asked: soon it or another one may have a new one. */
  function closeLater(): () => void {
    const { machine } = deviceManager
    const link = machine?.link
    return () => {
      if (machine && link && machine.link === link) deviceManager.closeConnect(instanceIdOf(machine))
    }
  }

  async function askAndSend(
    question: { title: string; content: string },
    request: () => Promise<{ isDone: boolean; msg: string }>,
  ): Promise<void> {
    if (!(await isIdle())) return
    modal.showTipModal({
      ...question,
      hasClose: false,
      cancelTxt: 'mobile.common.cancel',
      confirmTxt: 'mobile.common.confirm',
      onConfirm: () => void send(request, closeLater()),
    })
  }

  return { isSending, send, askAndSend }
}
