import { execFile } from 'node:child_process'
import { platform } from 'node:os'

/** Opens an address in the system's browser; answers false where there is none. */
export function openInBrowser(address: string): Promise<boolean> {
  const url = URL.parse(address)
  if (!url || !/^(https?|mailto):$/.test(url.protocol)) throw new Error('Only web and mail addresses are opened')
  const system = platform()
  if (system === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return Promise.resolve(false)
  const [program, ...before] =
    system === 'darwin' ? ['open'] : system === 'win32' ? ['rundll32', 'url.dll,FileProtocolHandler'] : ['xdg-open']
  return new Promise((resolve) => execFile(program, [...before, url.href], (error) => resolve(!error)))
}
