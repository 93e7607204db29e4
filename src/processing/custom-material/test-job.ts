import { onScopeDispose, reactive } from 'vue'
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { isJobState } from '@/common/device-status'
import { services } from '@/app/services'
import {
  connected,
  elementCount,
  estimate,
  followJob,
  forgetJob,
  frame,
  frameSettings,
  making,
  makePrograms,
  prepareJob,
  progressOf,
  sendRun,
  speedsOf,
  cancelJob,
  Refused,
  stopFraming,
  type Design,
  type Machine,
  type Values,
} from '@/extension-framework'
import { DataSource } from '../data-source/data-source'
import { providersOf } from '../data-source/holder'
import { drawTestCard, placeTestCard, type TestCard } from './test-card'
import type { Square } from './placement'

const PAGE = 'test-card'

/** Processing data of their own for a card: those of the open project stay as they are. */
async function designOf(machine: Machine, card: TestCard, place: Square, measured?: Values): Promise<Design> {
  const { processingType, cells, texts, frame: border, powers, speeds } = card
  const items = await placeTestCard(card, place)
  const source = new DataSource(providersOf(machine))
  source.canvasId = PAGE
  source.setBatchDisplays({ targetCanvasId: PAGE, displayJSONs: items }, processingType, [...texts, border])
  const testDisplays = cells.flatMap((ids, row) =>
    ids.map((id, column) => ({ id, value: { power: powers[column], speed: speeds[row] } })),
  )
  const type = PROCESSING_TYPE.VECTOR_ENGRAVING
  const { max } = speedsOf(machine, { mode: PROCESSING_MODE.LASER_PLANE }, { processingType: type })
  const value = { speed: Math.ceil(max / 2), power: Math.ceil((powers[0] + powers.at(-1)!) / 2) }
  source.updateParamTest(
    { testDisplays, textDisplays: { ids: [...texts, border], processingType: type, value } },
    border,
  )
  const { mode = PROCESSING_MODE.LASER_PLANE, data, displays } = source.currentDeviceData
  return { mode, form: { ...data[mode], ...measured }, items, displays, layerOrder: [] } as Design
}

/** A new card's page doesn't know its material: machines that can, look how high it lies. */
async function measure(machine: Machine, { x, y, size }: Square): Promise<Values> {
  const { model } = machine
  if (!model.measureForCard) return {}
  const measured = await model.measureForCard(machine, { x, y, width: size, height: size })
  if (!measured) throw new Refused('measurement')
  return measured
}

/** Frames and burns test cards on the current machine, as long as their page is open. */
export function useTestJob() {
  const state = reactive({ isPreparing: false })
  let used: Machine | undefined

  async function whilePreparing(task: (machine: Machine) => Promise<void>): Promise<void> {
    const { machine } = services.deviceManager
    if (state.isPreparing) return
    if (!machine) throw new Error('no machine')
    used = machine
    state.isPreparing = true
    try {
      await task(machine)
    } finally {
      state.isPreparing = false
    }
  }

  const trace = (card: TestCard, place: Square) =>
    whilePreparing(async (machine) => {
      const design = await designOf(machine, card, place)
      await making.frame.run((signal) => frame(machine, design, frameSettings(machine), signal))
    })

  const burn = (card: TestCard, place: Square) =>
    whilePreparing(async (machine) => {
      const { testCardFrame } = machine.model
      const picture = testCardFrame ? await drawTestCard(card, testCardFrame) : undefined
      await making.burn.run(async (signal) => {
        const measured = await measure(machine, place)
        signal.throwIfAborted()
        const design = { ...(await designOf(machine, card, place, measured)), picture }
        // A card has no values that somebody forgot.
        const prepared = await prepareJob(machine, design, 'burn', signal, [connected, elementCount])
        const made = await estimate(machine, await makePrograms(machine, prepared, frameSettings(machine), signal))
        followJob(machine, await sendRun(machine, made, 0, { signal, onProgress: () => undefined }))
      })
    })

  /** Ends what still runs and leaves the machine to the project. */
  async function release(): Promise<void> {
    making.frame.end()
    making.burn.end()
    if (!used) return
    if (used.info.hasFrameTip) await stopFraming(used)
    const { job, status } = progressOf(used)
    if (job && isJobState(status)) await cancelJob(used)
    forgetJob(used)
  }
  onScopeDispose(() => void release())

  return Object.assign(state, { frame: trace, burn })
}
export type TestJob = ReturnType<typeof useTestJob>
