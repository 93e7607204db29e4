import { spawn } from 'node:child_process'
import { findProgram, installPackages } from './programs.mjs'

const FIREFOX_PLACES = [
  '/Applications/Firefox.app/Contents/MacOS/firefox',
  'C:\\Program Files\\Mozilla Firefox\\firefox.exe',
]

/** On Linux both browsers need a screen to draw with WebGL. This one is seen by nobody. */
const findScreen = () => findProgram(['Xvfb'])
const canDraw = () => process.platform !== 'linux' || !!findScreen()

export const findFirefox = () => (canDraw() ? findProgram(['firefox-esr', 'firefox'], FIREFOX_PLACES) : undefined)

/** Drives the small browser that comes with WebKit. */
export const findWebKitDriver = () => (canDraw() ? findProgram(['WebKitWebDriver']) : undefined)

export function installOtherBrowsers() {
  if (findFirefox() && findWebKitDriver()) return
  installPackages('Firefox and WebKit', 'firefox-esr', 'webkit2gtk-driver', 'xvfb')
}

/** Answers how the screen is called and how it ends; it has no name where none is needed. */
export async function openScreen() {
  const program = process.platform === 'linux' && findScreen()
  if (!program) return { name: undefined, close: () => undefined }
  const options = ['-displayfd', '3', '-screen', '0', '1400x1000x24', '+extension', 'GLX']
  const screen = spawn(program, options, { stdio: ['ignore', 'ignore', 'inherit', 'pipe'] })
  // It takes a number that is free, and tells it once it is ready.
  for await (const number of screen.stdio[3]) return { name: `:${String(number).trim()}`, close: () => screen.kill() }
  throw new Error('The screen for the browsers did not start')
}
