/*
 * Tells the type checker which tags and directives a template may use without an import. It has no
 * effect at run time, since it holds nothing but types. The imports at the top level make it a
 * module, and so `declare module 'vue'` adds to Vue's own types; with no import or export left, it
 * would declare the module anew and hide them. A name listed here but not registered passes the
 * type check and then fails to resolve when the template is drawn, so both lists have to change
 * together.
 */
import type * as base from './base'
import type * as controls from './components'
import type { vLazy } from './components/image/lazy'
import type { vTooltip } from './components/tooltip/directive'
import type { vQTooltip } from './components/tooltip/q-tooltip'

/** What templates may name without importing it: `installKit` registers it for all of them. */
declare module 'vue' {
  interface GlobalComponents {
    /**
     * Vue finds a component registered in PascalCase under both `<SvgIcon>` and `<svg-icon>`. The
     * hyphenated names below are written as the templates write them.
     */
    SvgIcon: typeof base.SvgIcon
    'notice-ellipsis': typeof controls.NoticeEllipsis
    'vrk-action-sheet': typeof controls.ActionSheet
    'vrk-avatar': typeof controls.Avatar
    'vrk-badge': typeof controls.Badge
    'vrk-button': typeof controls.Button
    'vrk-cascader': typeof controls.Select
    'vrk-cell': typeof controls.Cell
    'vrk-cell-group': typeof controls.CellGroup
    'vrk-checkbox': typeof controls.Checkbox
    'vrk-checkbox-group': typeof controls.CheckboxGroup
    'vrk-col': typeof controls.Col
    'vrk-config-provider': typeof base.ConfigProvider
    'vrk-dialog': typeof controls.Dialog
    'vrk-divider': typeof controls.Divider
    'vrk-empty': typeof controls.Empty
    'vrk-floating-bubble': typeof controls.FloatingBubble
    'vrk-floating-panel': typeof controls.FloatingPanel
    'vrk-icon': typeof base.Icon
    'vrk-image': typeof controls.Picture
    'vrk-image-preview': typeof controls.ImagePreview
    'vrk-input': typeof controls.Input
    'vrk-input-number': typeof controls.NumberDisplay
    'vrk-loading': typeof controls.Loading
    'vrk-notice-bar': typeof controls.NoticeBar
    'vrk-notify': typeof controls.Notify
    'vrk-number-keyboard': typeof controls.NumberKeypad
    'vrk-option-sheet': typeof controls.OptionSheet
    'vrk-overlay': typeof base.Overlay
    'vrk-picker': typeof controls.Picker
    'vrk-popover': typeof controls.Popover
    'vrk-popup': typeof controls.Popup
    'vrk-popup-header': typeof controls.PopupHeader
    'vrk-progress': typeof controls.Progress
    'vrk-pull-refresh': typeof controls.PullRefresh
    'vrk-radio': typeof controls.Radio
    'vrk-radio-group': typeof controls.RadioGroup
    'vrk-row': typeof controls.Row
    'vrk-select': typeof controls.Select
    'vrk-slider': typeof controls.Slider
    'vrk-space': typeof controls.Space
    'vrk-step': typeof controls.Step
    'vrk-steps': typeof controls.Steps
    'vrk-swipe-cell': typeof controls.SwipeCell
    'vrk-switch': typeof controls.Switch
    'vrk-tab': typeof controls.Tab
    'vrk-tabs': typeof controls.Tabs
    'vrk-tag': typeof controls.Tag
    'vrk-text-ellipsis': typeof controls.TextEllipsis
    'vrk-toast': typeof controls.Toast
    'vrk-toolbar': typeof controls.Toolbar
    'vrk-toolbar-item': typeof controls.ToolbarItem
    'vrk-tooltip': typeof controls.Tooltip
    'vrk-top-bar': typeof controls.TopBar
    'vrk-uploader': typeof controls.Uploader
  }

  // A key is the directive's name in camel case with the `v` in front: `vQTooltip` stands for
  // `v-q-tooltip` in a template, and `vQLazy` for `v-q-lazy`, whose type comes from the directive
  // imported as `vLazy`.
  interface GlobalDirectives {
    vTooltip: typeof vTooltip
    vQTooltip: typeof vQTooltip
    vQLazy: typeof vLazy
  }
}
