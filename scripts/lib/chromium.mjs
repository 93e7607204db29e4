import { join } from 'node:path'
import { findProgram, installPackages, isDebian } from './programs.mjs'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome.exe']
const PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  join(process.env.LOCALAPPDATA ?? '', 'Google\\Chrome\\Application\\chrome.exe'),
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
]

/** The environment variable CHROMIUM names another one. */
export const findChromium = () => process.env.CHROMIUM ?? findProgram(NAMES, PLACES)

export function installChromium() {
  if (findChromium()) return
  installPackages('Chromium', 'chromium', 'fonts-liberation')
  if (findChromium()) return
  console.error(
    isDebian
      ? 'Browser tests and measures need Chromium: sudo apt-get install chromium'
      : 'Browser tests and measures need Chromium or Chrome. Install it, or name it in the environment variable CHROMIUM.',
  )
  process.exit(1)
}
