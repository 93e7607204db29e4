import { sensorsTrack } from '@/app/analytics/sensors-track'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { whileLoading } from '@/app/while-loading'
import type { DesignAction } from '../design/design-actions'
import { canWeld, hasOnlyTexts } from './selected-texts'
import TextSettingPanel from './TextSettingPanel.vue'

/** Makes one path of the selected text. */
async function weldText(): Promise<void> {
  const { modal, canvasStore, processingValues } = services
  // A path can be filled, also where open letters have no area that anyone would want filled.
  if (canvasStore.selection.records[0]?.isClosePath === false) processingValues.stopFilling()
  const weld = () => canvasStore.shapes.weld().catch((error) => appLogger.error('a text was not welded', error))
  await whileLoading('editor.bitmap_effect.loading', weld, 'weldLoading')
  const isWelded = !hasOnlyTexts.value
  sensorsTrack('weldFont', { result: isWelded ? 'success' : 'fail' })
  if (isWelded) modal.showToast({ icon: 'success', msg: 'app_v2_1.text_welded' })
  else modal.showToast({ icon: 'info', msg: 'editor.bool_op.alert_tips' })
}

/** What can be done with texts alone. */
export const textActions = (count: number): DesignAction[] =>
  hasOnlyTexts.value
    ? [
        { id: 'text', icon: 'text', name: 'editor.display.text_setting', panel: TextSettingPanel },
        ...(count === 1
          ? [{ id: 'weld', icon: 'weld', name: 'editor.display.text_weld', disabled: !canWeld.value, run: weldText }]
          : []),
      ]
    : []
