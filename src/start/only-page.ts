import { sleep } from '@/common/timing'

const LOCK = 'lathmere-page'

const TEXTS = {
  en: ['Lathmere is already open in another tab.', 'Use it here'],
  zh: ['Lathmere 已在另一个标签页中打开。', '在此使用'],
}

/** Two pages would discard each other's projects and take each other's machines. Ends when this one may begin. */
export async function becomeOnlyPage(): Promise<void> {
  if (!navigator.locks) return
  // A page that is loaded anew may hold its lock for another moment.
  for (let attempt = 0; attempt < 5; attempt++) {
    if (await hold({ ifAvailable: true })) return
    await sleep(200)
  }
  await askToTakeOver()
  await hold({ steal: true })
}

function hold(options: LockOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const keep = (lock: Lock | null) => {
      resolve(!!lock)
      return lock && new Promise(() => {})
    }
    navigator.locks.request(LOCK, options, keep).catch(({ name }: DOMException) => {
      // Another page has taken over: this one begins again, with the question.
      if (name === 'AbortError') location.reload()
      else resolve(true)
    })
  })
}

function askToTakeOver(): Promise<void> {
  const [text, label] = TEXTS[navigator.language.startsWith('zh') ? 'zh' : 'en']
  const notice = document.createElement('div')
  notice.role = 'alertdialog'
  notice.ariaLabel = text
  notice.style.cssText = `position: fixed; inset: 0; display: grid; place-content: center; justify-items: center;
    gap: 24px; padding: 24px; color: #fff; font: 16px/1.5 system-ui, sans-serif; text-align: center`
  const button = document.createElement('button')
  button.style.cssText = `padding: 12px 24px; border: 0; border-radius: 12px; background: #28be44; font: inherit;
    font-weight: 600; cursor: pointer`
  button.textContent = label
  notice.append(text, button)
  document.body.append(notice)
  return new Promise((resolve) => {
    button.onclick = () => {
      notice.remove()
      resolve()
    }
  })
}
