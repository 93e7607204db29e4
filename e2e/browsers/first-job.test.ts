import { expect, test, vi } from 'vitest'
import { findFirefox, findWebKitDriver } from '../../scripts/lib/other-browsers.mjs'
import { pressAt, startHostProgram, startMachines, stateOf, type Machine } from '../harness'
import { openFirefox } from './firefox'
import { tap, until, type Remote } from './remote'
import { openWebKit } from './webkit'

/** A frame, a turned group and a symbol, in millimetres. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" width="60mm" height="30mm" viewBox="0 0 60 30" fill="none" stroke="#000">
  <path d="M0 0h60v30h-60z"/>
  <g transform="translate(20 5) rotate(90)"><path d="M0 0h20v10h-20z"/></g>
  <symbol id="part" viewBox="0 0 10 10"><path d="M0 0h10v10h-10z"/></symbol>
  <use href="#part" x="30" y="5" width="20" height="20"/>
</svg>`

function dropDrawing(text: string) {
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File([text], 'drawing.svg', { type: 'image/svg+xml' }))
  document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
}

/** Corner and size of each element, counted from the first one's corner. */
function readBoxes(): number[][] {
  const { viewport } = dCanvasManager.pages.requireCanvas()
  const boxes = viewport.displayLayer.children.map((display) => viewport.boundsInWorld([display]))
  const [frame] = boxes
  return boxes.map(({ x, y, width, height }) => [x - frame.x, y - frame.y, width, height].map(Math.round))
}

async function burnDrawing(browser: Remote, url: string, machine: Machine) {
  await browser.open(url)
  await browser.ask(() => localStorage.setItem('new-guide-record', 'edit-guide-complete'))
  await until(browser, () => '__vue_app__' in document.querySelector('#app')!)
  await tap(browser, 'Agree and continue')
  await tap(browser, 'Connect machine')
  await tap(browser, 'TK2', '[role=dialog]')
  await tap(browser, 'Done')
  // The safety training can wait.
  await tap(browser, 'Cancel')
  await browser.ask(dropDrawing, DRAWING)
  await until(browser, () => location.hash.startsWith('#/editor') && DE.projectStore.flags.haveOpenProject)
  await until(browser, () => dCanvasManager.pages.records().length > 1)
  expect(await browser.ask(readBoxes)).toEqual([
    [0, 0, 60, 30],
    [10, 5, 10, 20],
    [30, 5, 20, 20],
  ])

  await tap(browser, 'Image')
  await until(browser, () => !!document.querySelector('.action-sheet'))
  await browser.pressBack()
  await until(browser, () => !document.querySelector('.action-sheet'))
  expect(await browser.ask(() => location.hash)).toMatch(/^#\/editor/)

  await tap(browser, 'Process')
  await tap(browser, 'Process', '.common-modal')
  await tap(browser, 'Start anyway')
  await tap(browser, 'Got it')
  await tap(browser, 'Send to machine')
  await vi.waitUntil(async () => (await stateOf(machine)).state === 'ready', { timeout: 60_000 })
  await pressAt(machine, { action: 'start' })
  await pressAt(machine, { action: 'speed', factor: 1e6 })
  await until(browser, () => document.body.innerText.includes('Job complete'))
  expect((await stateOf(machine)).complaints).toEqual([])
}

const BROWSERS = [
  { name: 'Firefox', program: findFirefox(), open: openFirefox },
  { name: 'WebKit', program: findWebKitDriver(), open: openWebKit },
].filter(({ program }) => program)

test.concurrent.for(BROWSERS)(
  'a drawing is brought into $name and burnt',
  async ({ name, open }, { onTestFinished }) => {
    const options = { machines: ['TK2'], speed: 20 }
    // What can't be closed keeps nothing else alive: each has a call of its own.
    const host = await startHostProgram(options)
    onTestFinished(host.stop)
    const closing: (() => Promise<unknown>)[] = []
    onTestFinished(async () => {
      await Promise.all(closing.map((stop) => stop()))
    })
    const [machine] = await startMachines(host.url, options, closing)
    const browser = await open()
    onTestFinished(browser.close)
    await burnDrawing(browser, host.url, machine).catch(async (error) => {
      console.log(`${name} shows: ${await browser.ask(() => document.body.innerText)}`)
      throw error
    })
  },
)
