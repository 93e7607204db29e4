/** Every machine's address in its own network. */
export const HOTSPOT_DEVICE_IP = '192.168.40.1'

/** The network of a machine; its first word names the model. */
export const HOTSPOT_SSID_PATTERN = /^Quorvel_(.*?)_/
/** Only the machines of these networks can be connected. */
export const HOTSPOT_SSID_V2_PATTERN = /^Quorvel_(.*?)_v2_/
