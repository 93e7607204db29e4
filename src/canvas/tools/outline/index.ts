export { OutlinePreview } from './outline-preview'
export { readOutlineSource, type OutlineSource } from './outline-source'
