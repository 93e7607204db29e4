import { PagePlaceService } from '@/app/services/page-place'
import { sleep, withTimeout } from '@/common/timing'
import { isOutdated } from './outdated-page'

/** Milliseconds; the host lets the other page begin a little later. */
const LONGEST_SAVE = 12_000
const LONGEST_STOP = 5000
const LOOK_AGAIN_AFTER = 1000

const TEXTS = {
  en: ['Lathmere is already open in another tab or browser.', 'Use it here'],
  zh: ['Lathmere 已在另一个标签页或浏览器中打开。', '在此使用'],
}

const place = new PagePlaceService(
  () => void giveWay(),
  () => void returnToHost(),
)
let isWorking = false
/** Times that the host was not found: it is looked for again and again. */
let losses = 0

/** Waits until this page may begin: two would discard each other's projects and take each other's machines. */
export async function becomeOnlyPage(): Promise<void> {
  if (!(await place.enter())) await askToTakeOver()
  isWorking = true
}

/** Saves the work of this page, frees its machines and stops it: another one waits to begin. */
async function giveWay(): Promise<void> {
  if (!isWorking) return
  isWorking = false
  // A page that was asleep comes too late: the other one has begun.
  await saveWork(!(await place.enter()))
  if (await place.enter()) await freeMachines()
  await place.leave().catch(() => undefined)
  beginAnew()
}

/** Goes on after the host was away, unless another page has begun or the application was replaced meanwhile. */
async function returnToHost(): Promise<void> {
  if (!isWorking) return
  const loss = ++losses
  if (await place.enter()) {
    if (loss === losses && (await isOutdated())) await renew()
    return
  }
  if (!isWorking) return
  isWorking = false
  await saveWork(true)
  beginAnew()
}

/** Makes room for the page that the host serves now, as soon as there is nothing that only this one still holds. */
async function renew(): Promise<void> {
  while (asksBeforeClosing()) await sleep(LOOK_AGAIN_AFTER)
  await giveWay()
}

/** Whether the browser would ask before it closes this page. */
const asksBeforeClosing = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

async function saveWork(isLate: boolean): Promise<void> {
  const [{ services }, { appLogger }] = await Promise.all([import('@/app/services'), import('@/app/log/app-logger')])
  try {
    const { projectStore, canvasStore } = services
    const save = async () => {
      await canvasStore.coveringTool?.keep()
      await (isLate ? projectStore.saveChangesApart() : projectStore.saveCurrent())
    }
    await withTimeout<unknown>(save, LONGEST_SAVE)
  } catch (error) {
    appLogger.error('the project was not saved for another page', error)
  }
}

/** Ends what this page has machines do, as nobody would wait for it any more. Jobs that have begun go on. */
async function freeMachines(): Promise<void> {
  const [{ services }, { appLogger }, { endErrands, making }] = await Promise.all([
    import('@/app/services'),
    import('@/app/log/app-logger'),
    import('@/extension-framework'),
  ])
  const free = async () => {
    // Takes the place of a job that is on its way.
    await making.burn.run(async () => undefined)
    await Promise.all(services.deviceManager.machines.map(endErrands))
  }
  try {
    await withTimeout(free, LONGEST_STOP)
  } catch (error) {
    appLogger.error('the machines were not freed for another page', error)
  }
}

/** Reloads the page, which then asks to take over, as every page does that isn't the only one. */
function beginAnew(): void {
  // All is saved, or can't be: the browser has nothing to ask.
  addEventListener('beforeunload', (event) => event.stopImmediatePropagation(), { capture: true })
  location.reload()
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
    button.onclick = async () => {
      button.disabled = true
      button.style.opacity = '0.5'
      const isFree = await place.takeOver().catch(() => false)
      button.disabled = false
      button.style.opacity = ''
      if (!isFree) return
      // While this page waited, the application may have been replaced.
      if (await isOutdated()) {
        location.reload()
        return
      }
      notice.remove()
      resolve()
    }
  })
}
