import { computed, createApp, h, reactive } from 'vue'
import { installKit } from '@/kit'
import { loadAppMessages, loadL10nMessages, mergeMessages } from '@/l10n/message-tables'
import { JobPage, type PhoneProcessPageConfig, type ProcessPageConfig } from '@/extension-framework'
import { asked, createMachine } from './machine'

// Shows the job pages for a machine that the address names, in its language, without host and application.
const { language = 'en-US', model = 'TK2', ...query } = Object.fromEntries(new URLSearchParams(location.search))
const texts = mergeMessages(await loadAppMessages(language), await loadL10nMessages(language))
const translate = (key: string, values: Record<string, unknown> = {}) => {
  const text = key.split('.').reduce<any>((tree, name) => tree?.[name], texts)
  return typeof text === 'string' ? text.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? '')) : key
}

const machine = createMachine(model, query)
const facts = reactive({ connected: true, isDeviceErrorVisible: false })
const noop = () => undefined
const deviceInfo = computed(() => (machine.processing.device.currentStatus, machine.deviceInfo))
const config = {
  ext: machine,
  currentInstanceId: machine.instanceId,
  deviceInfo,
  currentData: deviceInfo,
  connected: computed(() => facts.connected),
  isDeviceErrorVisible: computed(() => facts.isDeviceErrorVisible),
  isDeviceInDrain: computed(() => machine.processing.device.currentStatus === 'drain'),
  hasLaserElement: true,
  isFinishLeanFourDevice: false,
  requestNetPermission: async () => true,
  unSupportMode: () => false,
  TogglePlayEvent: noop,
  togglePlayEvent: noop,
  PrepareReRenderEvent: noop,
  fifToCenterEvent: noop,
  fitToCenterEvent: noop,
  updateSpeedEvent: noop,
} as unknown as PhoneProcessPageConfig & ProcessPageConfig

const canvas = () =>
  h('svg', { viewBox: '0 0 200 200', style: 'width:100%;height:100%;padding:12%', fill: 'none', stroke: '#46d662' }, [
    h('path', { d: 'M20 60h160v90H20zM40 130l30-40 25 30 20-22 45 32M130 82a9 9 0 1 0 18 0 9 9 0 1 0-18 0' }),
  ])
const controls = () =>
  h(
    'div',
    { style: 'padding: calc(12 * var(--px)) calc(16 * var(--px)); color: var(--vrk-text-dim)' },
    '▶  ———●———  1x',
  )

const app = createApp(() =>
  h(JobPage, { ext: machine, pageConfig: config }, { 'content-canvas': canvas, 'preview-content': controls }),
)
installKit(app, { translate, language: () => language })
app.mount('#app')
Object.assign(window, { machine, facts, asked })
