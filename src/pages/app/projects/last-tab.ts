import { ref } from 'vue'

/** The projects page opens on the tab that was shown last: 0 on this device, 1 in the cloud. */
export const lastTab = ref(0)
