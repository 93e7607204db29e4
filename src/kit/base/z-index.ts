// The control library stacks its own floating views by the same counter.
export { useGlobalZIndex as nextZIndex, setGlobalZIndex as setKitZIndex } from 'vant/es/composables/use-global-z-index'
