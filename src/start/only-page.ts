const LOCK = 'lathmere-page'
/** A page that is loaded anew may hold its lock for another moment. */
const PATIENCE = 1000

const TEXTS = {
  en: ['Lathmere is already open in another tab.', 'Use it here'],
  zh: ['Lathmere 已在另一个标签页中打开。', '在此使用'],
}

/** Two pages would discard each other's projects and take each other's machines. Ends when this one may begin. */
export async function becomeOnlyPage(): Promise<void> {
  if (await hold({ signal: AbortSignal.timeout(PATIENCE) })) return
  await askToTakeOver()
  await hold({ steal: true })
}

function hold(options: LockOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const keep = () => {
      resolve(true)
      return new Promise(() => {})
    }
    navigator.locks.request(LOCK, options, keep).catch(({ name }: DOMException) => {
      if (name === 'TimeoutError') resolve(false)
      // Another page has taken over: this one begins again, with the question.
      else location.reload()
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
