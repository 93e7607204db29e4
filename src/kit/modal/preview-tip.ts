const KEY = 'process-preview-first-tip'

/** Whether someone has read what the lines of the job preview mean. */
export const isPreviewTipRead = (): boolean => localStorage.getItem(KEY) !== null
export const setPreviewTipRead = (): void => localStorage.setItem(KEY, '1')
