import { onScopeDispose, reactive } from 'vue'
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { isJobState } from '@/common/device-status'
import { services } from '@/app/services'
import type { DeviceExt } from '@/extension-framework'
import { DataSource } from '../data-source/data-source'
import { providersOf } from '../data-source/holder'
import { placeTestCard, type TestCard } from './test-card'
import type { Square } from './placement'

const PAGE = 'test-card'

/** Processing data of their own for a card: those of the open project stay as they are. */
function dataSourceFor(ext: DeviceExt, card: TestCard, items: Awaited<ReturnType<typeof placeTestCard>>): DataSource {
  const { processingType, cells, texts, frame, powers, speeds } = card
  const source = new DataSource(providersOf(ext))
  source.canvasId = PAGE
  source.setBatchDisplays({ targetCanvasId: PAGE, displayJSONs: items }, processingType, [...texts, frame])
  const testDisplays = cells.flatMap((ids, row) =>
    ids.map((id, column) => ({ id, value: { power: powers[column], speed: speeds[row] } })),
  )
  const type = PROCESSING_TYPE.VECTOR_ENGRAVING
  const { max = 1 } = ext.getSpeedScope({ mode: PROCESSING_MODE.LASER_PLANE }, { processingType: type }) ?? {}
  const value = { speed: Math.ceil(max / 2), power: Math.ceil((powers[0] + powers.at(-1)!) / 2) }
  source.updateParamTest({ testDisplays, textDisplays: { ids: [...texts, frame], processingType: type, value } }, frame)
  source.canvasManager = {
    canvas: { getCanvasData: async () => items, getSpecifiedDisplaysShotById: async () => undefined },
  }
  return source
}

/** Frames and burns test cards on the current machine, as long as their page is open. */
export function useTestJob() {
  const state = reactive({ isPreparing: false })
  let isSent = false
  let isLeft = false
  let used: DeviceExt | undefined
  let preparation: Promise<void> | undefined

  async function prepare(card: TestCard, place: Square, isWalkBorder: boolean): Promise<DeviceExt> {
    const { ext } = services.deviceManager
    if (!ext) throw new Error('no machine')
    used = ext
    const items = await placeTestCard(card, place)
    ext.dataSource = dataSourceFor(ext, card, items)
    await ext.processing.parseData({ isWalkBorder, canvasData: items })
    return ext
  }

  async function whilePreparing(task: () => Promise<void>): Promise<void> {
    if (state.isPreparing) return
    state.isPreparing = true
    try {
      await (preparation = task())
    } finally {
      state.isPreparing = false
    }
  }

  const frame = (card: TestCard, place: Square) =>
    whilePreparing(async () => {
      const { processing } = await prepare(card, place, true)
      await processing.walkBorder()
    })

  const burn = (card: TestCard, place: Square) =>
    whilePreparing(async () => {
      const { processing, instanceId } = await prepare(card, place, false)
      processing.instanceId = instanceId
      processing.setRouterBack(false)
      await processing.calculateGCode()
      const seconds = await processing.estimatedTime()
      if (isLeft) return
      await processing.uploadGCode(
        () => undefined,
        () => processing.updateTotalTime(seconds),
      )
      isSent = true
    })

  /** Ends what still runs and leaves the machine to the project. */
  async function release(): Promise<void> {
    isLeft = true
    // Whoever prepared it tells what went wrong.
    await preparation?.catch(() => undefined)
    if (!used) return
    const { processing } = used
    if (processing.device.isFrameMode) await processing.stopWalkBorder()
    if (isSent && isJobState(processing.state.currentProcessStatus)) await processing.cancelProcess()
    if (isSent) processing.destroy()
    used.dataSource = services.dataSourceManage.dataSource ?? null
  }
  onScopeDispose(() => void release())

  return Object.assign(state, { frame, burn })
}
export type TestJob = ReturnType<typeof useTestJob>
