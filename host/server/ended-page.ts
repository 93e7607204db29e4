import type { Handler } from './http'
import { readQuery } from './query'

const TEXTS = {
  en: ['Lathmere has ended', 'You can close this page.', 'Start it again'],
  zh: ['Lathmere 已退出', '您可以关闭此页面。', '重新启动'],
}

/** Sends the page that stays in the tab of someone who has left the application. */
export const sendEnded: Handler = (request, response) => {
  const language = readQuery(request.url!).lang?.startsWith('zh') ? 'zh' : 'en'
  const [title, text, again] = TEXTS[language]
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
  response.end(`<!doctype html>
<html lang="${language}">
  <meta name="viewport" content="width=device-width" />
  <title>Lathmere</title>
  <style>
    :root { color-scheme: light dark; }
    body { display: grid; place-content: center; min-height: 90vh; text-align: center; font: 16px/1.5 system-ui, sans-serif; }
    h1 { font-size: 22px; }
    a { display: inline-block; margin-top: 16px; padding: 12px 24px; border-radius: 24px; background: #0c7d24; color: #fff; text-decoration: none; }
  </style>
  <main>
    <h1>${title}</h1>
    <p>${text}</p>
    <a href="/">${again}</a>
  </main>
</html>
`)
}
