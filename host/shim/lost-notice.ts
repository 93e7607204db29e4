const TEXTS = {
  en: 'Lathmere is no longer running, so nothing is saved. Start it again with: npm start',
  zh: 'Lathmere 已停止运行，更改不会被保存。请重新启动：npm start',
}

let notice: HTMLElement | undefined

/** Whoever closes the host still has its page, which looks as if all were well. */
export function showLost(isLost: boolean) {
  if (!isLost) {
    notice?.remove()
    notice = undefined
  } else if (!notice) {
    notice = document.createElement('div')
    notice.role = 'alert'
    notice.style.cssText = `position: fixed; inset: 0 0 auto; z-index: 99999; padding: 12px 16px; background: #b3261e;
      color: #fff; font: 14px/1.4 system-ui, sans-serif; text-align: center; pointer-events: none`
    notice.textContent = TEXTS[document.documentElement.lang.startsWith('zh') ? 'zh' : 'en']
    document.body.append(notice)
  }
}
