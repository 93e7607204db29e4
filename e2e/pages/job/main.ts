/*
 * Mounts the job page for a simulated machine, with address parameters choosing language, model
 * and state. Language and model are taken out; the other parameters go to startMachine as the
 * query. The machine must be connected and its job shown before the page is mounted, and player
 * and asked are then put on the window for control from outside.
 */
import { createApp, h } from 'vue'
import { installKit } from '@/kit'
import { loadAppMessages, loadL10nMessages, mergeMessages } from '@/l10n/message-tables'
import { followJob, JobPage, showJob } from '@/extension-framework'
import { asked, startMachine } from './machine'

// Shows the job pages for a machine that the address names, in its language, without host and application.
const { language = 'en-US', model = 'TK2', ...query } = Object.fromEntries(new URLSearchParams(location.search))
const texts = mergeMessages(await loadAppMessages(language), await loadL10nMessages(language))
const translate = (key: string, values: Record<string, unknown> = {}) => {
  // Walks the nested tables, so "a.b" reads texts.a.b. A missing step gives undefined and the key
  // itself is answered; a placeholder without a value becomes empty.
  const text = key.split('.').reduce<any>((tree, name) => tree?.[name], texts)
  return typeof text === 'string' ? text.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? '')) : key
}

const player = await startMachine(model, query)
const { machine, job } = player
if (!query.nothing) showJob(machine, job)
if (query.older) {
  // The status is reported first, so the machine is already in it when the job is followed.
  player.report('BEFORE_START')
  followJob(machine, { ...job, id: 'older' })
}
const noop = () => undefined
const config = {
  isProjectLoading: false,
  isPreviewBuilt: true,
  isPlaying: false,
  isTrainingOffered: false,
  togglePlay: noop,
  fitPreview: noop,
  openTraining: noop,
  requestNetPermission: async () => true,
}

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

const app = createApp(() => h(JobPage, { machine, config }, { canvas, preview: controls }))
installKit(app, { translate, language: () => language })
app.mount('#app')
Object.assign(window, { player, asked })
