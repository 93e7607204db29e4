import type { DesignAction } from '../design/design-actions'
import AdjustPanel from './AdjustPanel.vue'
import FilterPanel from './FilterPanel.vue'
import ImageEditor from '../image-editor/ImageEditor.vue'
import TracePanel from '../tracing/TracePanel.vue'

/** Actions that change the look of a single picture. */
export const pictureActions: DesignAction[] = [
  { id: 'image-filter', icon: 'filter', name: 'editor.image_filter.filter', panel: FilterPanel },
  { id: 'image-setting', icon: 'sliders', name: 'editor.image_adjust.adjust', panel: AdjustPanel },
  { id: 'image-editor', icon: 'crop', name: 'editor.drawer_title.edit_image', panel: ImageEditor, hasTitle: true },
  { id: 'image-tracing', icon: 'trace', name: 'editor.image_tracing.tracing', panel: TracePanel, hasTitle: true },
]
