import type { App } from './app'
import type { Traits } from './traits'

/** A machine on its own hotspot always has this address. */
const HOTSPOT = 'http://192.168.40.1:8080'
const TEXT = { 'Content-Type': 'text/plain;charset=UTF-8' }

/** Tells a new machine the home network while the phone is on the machine's own. Answers whether it will join. */
export async function tellNetwork(
  app: Pick<App, 'request' | 'log'>,
  setup: Traits['wifiSetup'],
  name: string,
  password: string,
) {
  const isText = setup === 'text' || setup === 'quoted text'
  const request = isText
    ? {
        url: '/net',
        params: { action: 'connsta' },
        headers: TEXT,
        data: setup === 'text' ? `${name} ${password}` : `"${name}" "${password}"`,
      }
    : { url: setup, headers: { 'Content-Type': 'application/json' }, data: { username: name, passwd: password } }
  try {
    // The application's request takes an answer without the cloud's envelope for a refusal: machines have none.
    const answer = await app.request({ baseURL: HOTSPOT, method: 'post', ...request }).catch((reason) => {
      if (reason instanceof Error) throw reason
      return reason
    })
    if (setup === 'text') return answer?.result === 'ok'
    return !answer?.code && answer?.result !== 'failed'
  } catch (error) {
    // The request holds the password: only the failure's own words are logged.
    app.log.error('the machine was not told its network', String(error))
    // The hotspot of machines that want quotes is gone before they could answer.
    return setup === 'quoted text'
  }
}
