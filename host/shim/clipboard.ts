import { bringIn } from './files'
import type { PageHost } from './page-host'

/** The system's clipboard where the browser allows it, else the host's own memory. */
export function clipboardMethods(host: PageHost) {
  let isShared = true

  async function readSystem() {
    if (!isShared) throw new Error('The last copy is not in the system’s clipboard')
    // Read once for both: some browsers ask their user each time.
    const [item] = await navigator.clipboard.read()
    const type = item?.types.find((name) => name.startsWith('image/'))
    if (type) {
      const picture = new File([await item.getType(type)], `pasted.${type.slice('image/'.length)}`)
      return { type: 'image', content: await bringIn(picture) }
    }
    const hasText = item?.types.includes('text/plain')
    return { type: 'text', content: hasText ? await (await item.getType('text/plain')).text() : '' }
  }

  return {
    async copyToPasteboard(content: string) {
      isShared = await navigator.clipboard.writeText(content).then(
        () => true,
        () => false,
      )
      return host.call('qnative', 'copyToPasteboard', content)
    },
    pasteFromPasteboard: () => readSystem().catch(() => host.call('qnative', 'pasteFromPasteboard')),
  }
}
