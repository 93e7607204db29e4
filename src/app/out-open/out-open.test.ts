// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { giveConsent } from '../consent'
import { registerService, type ServiceName } from '../services'
import { DeApi } from '../services/de-api'
import { GlobalEventHandler } from './global-event-handler'
import { OutOpenManager } from './out-open-manager'

/**
 * The services keep the first instance they make, so tests change the fields of this one object; a
 * new object in its place would not be noticed.
 */
const machines = { machine: undefined as object | undefined, isFraming: false }
/**
 * showToast has to return something with close(), because the event handler ends its loading toast
 * through that handle.
 */
const modal = {
  showToast: vi.fn(() => ({ close: vi.fn() })),
  showTipModal: vi.fn(),
  showRenameModal: vi.fn(),
  showSelectDeviceDialog: vi.fn(),
}
const projects = {
  current: { name: 'Box' },
  flags: { isLoading: false, isAskingToLeave: false, isAskingToReopen: false },
  isNew: false,
  renameCurrent: vi.fn(),
  writeFileAndLeave: vi.fn(),
  create: vi.fn(),
}
const materials = { webCommandSelectMaterial: vi.fn() }
const parts: [ServiceName, () => unknown][] = [
  ['modal', () => modal],
  ['projectStore', () => projects],
  ['cloudTransfers', () => ({ cancelOpening: vi.fn() })],
  ['deviceManager', () => machines],
  ['canvasStore', () => ({})],
  ['taskListManager', () => ({ flags: { isMinimized: false } })],
  ['materialStore', () => materials],
]
const copy = vi.spyOn(DeApi.fileHelper, 'copyFileToTemporaryPath')

/**
 * Each call makes a new router and a new handler, so no waiting file or open question is carried
 * over from an earlier test. The push is awaited because the handler reads the current route as
 * soon as a file comes.
 */
async function start(page = '/main/home') {
  const component = {}
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/main/home', component },
      { path: '/process', component },
      { path: '/editor', name: 'editor', component },
    ],
  })
  await router.push(page)
  return { router, outside: new OutOpenManager(new GlobalEventHandler(router)) }
}

/**
 * The loading toast appears for every file that passes the checks, so it is left out and only
 * messages with an outcome remain.
 */
const toasts = () =>
  (modal.showToast.mock.calls as unknown as [{ msg: string }][])
    .map(([{ msg }]) => msg)
    .filter((msg) => msg !== 'mobile.common.loading')

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  // Consent has to follow the clearing of localStorage, which would take it away again.
  giveConsent()
  // The busy check reads hasFrameTip from info, so a machine without info would make it throw.
  machines.machine = { info: {} }
  machines.isFraming = false
  projects.isNew = false
  copy.mockImplementation(async (path) => `/temp${path}`)
  for (const [name, create] of parts) registerService(name, create as never)
})

test.each([
  ['a project needs no machine', '/a/plan.lmr', { machine: { machine: undefined }, opens: true }],
  ['a picture needs one', '/a/photo.png', { machine: { machine: undefined }, asksForMachine: true }],
  ['capitals do not matter', '/a/plan.DXF', { opens: true }],
  ['a job is not disturbed', '/a/plan.lmr', { page: '/process', toast: 'mobile.projects.not_support_open_file' }],
  [
    'nor is framing',
    '/a/plan.lmr',
    { machine: { isFraming: true }, toast: 'mobile.projects.processing_open_file_error' },
  ],
  ['fonts are always welcome', '/a/sans.ttf', { page: '/process', toast: 'common.msg.import_font_success' }],
  ['other files are refused', '/a/notes.txt', { toast: 'mobile.projects.not_support_import_file' }],
  ['nothing comes before the consent', '/a/plan.lmr', { hasConsent: false }],
])('%s', async (_, path, about: Record<string, any>) => {
  // A case without machine settings changes nothing here and keeps the idle machine from
  // beforeEach.
  Object.assign(machines, about.machine)
  if (about.hasConsent === false) localStorage.clear()
  const { router, outside } = await start(about.page)
  await outside.receiveFile(path)
  // All three outcomes are compared at once, so a file that is opened and also brings up an
  // unexpected toast or dialog fails its case.
  expect({
    opens: router.currentRoute.value.query.filePath === path,
    toasts: toasts(),
    asksForMachine: modal.showSelectDeviceDialog.mock.calls.length > 0,
  }).toEqual({
    opens: !!about.opens,
    toasts: about.toast ? [about.toast] : [],
    asksForMachine: !!about.asksForMachine,
  })
})

test('a picture that had to wait for a machine is opened with it', async () => {
  machines.machine = undefined
  const { router, outside } = await start()
  // The callback runs receiveFile from the start, and this time the check finds a machine. Nobody
  // awaits that second run, hence the waitFor below.
  modal.showSelectDeviceDialog.mockImplementationOnce((onChosen: () => void) => {
    machines.machine = { info: {} }
    onChosen()
  })
  await outside.receiveFile('/a/photo.png')
  await vi.waitFor(() => expect(router.currentRoute.value.query.filePath).toBe('/a/photo.png'))
})

test('in the editor the open project is saved under a name first; of two files the second is opened', async () => {
  projects.isNew = true
  // The answer comes a timer later, which leaves the question open long enough for the second file
  // to arrive.
  modal.showTipModal.mockImplementation(({ onConfirm }) => setTimeout(onConfirm))
  modal.showRenameModal.mockImplementation(({ onConfirm }) => onConfirm('Lamp'))
  const { outside } = await start('/editor')
  // Both files pass the start check before either copy is ready. The first then asks; the second
  // finds a path already waiting, puts its own copy in its place and returns. The single answer
  // therefore opens /temp/a/two.lmr.
  await Promise.all(['/a/one.lmr', '/a/two.lmr'].map((path) => outside.receiveFile(path)))
  expect(modal.showTipModal).toHaveBeenCalledOnce()
  expect(projects.renameCurrent).toHaveBeenCalledWith('Lamp')
  expect(projects.writeFileAndLeave).toHaveBeenCalledBefore(projects.create)
  expect(projects.create.mock.calls).toEqual([['/temp/a/two.lmr', undefined, { discardsOpen: true }]])

  // When saving fails, create must not be reached, so its count stays at one and the open project
  // is not discarded. That this third file gets as far as saving also shows that the earlier
  // question was cleared up.
  projects.writeFileAndLeave.mockRejectedValueOnce(new Error('disk full'))
  await outside.receiveFile('/a/three.lmr')
  expect(projects.create).toHaveBeenCalledOnce()
  expect(toasts()).toEqual(['mobile.projects.open_lmr_file_error'])
})

test('what comes while old projects are asked about is handed back; data become a material', async () => {
  const { outside } = await start('/editor')
  const material = { type: 'webCommandSelectMaterial', name: '椴木' }
  // The reverse of decodeMessage. btoa takes only characters up to code 255, so the Chinese name
  // has to be URI-encoded first.
  const text = btoa(encodeURIComponent(JSON.stringify(material)))
  projects.flags.isAskingToReopen = true
  await outside.receiveFile('/a/plan.lmr')
  await outside.receiveData(text)
  expect(DeApi.openFile.getFile()).toBe('/a/plan.lmr')
  expect(DeApi.openFile.getOpenData()).toEqual(text)

  projects.flags.isAskingToReopen = false
  // Text that yields no JSON is logged within receiveData and does not reject, so the valid
  // message after it still gets through.
  await outside.receiveData('no data')
  await outside.receiveData(text)
  expect(materials.webCommandSelectMaterial.mock.calls).toEqual([[material]])
})
