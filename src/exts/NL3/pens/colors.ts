/** A colour as projects and the file of the user's pens keep it. */
export interface PenColor {
  readonly id: number
  readonly color: string
  /** Text key. */
  readonly name: string
  readonly borderColor?: string
}

const listOf = (...rows: [color: string, name: string][]): PenColor[] =>
  rows.map(([color, name], index) => ({ id: index + 1, color, name }))

/** The colours of the maker's pen. */
export const OFFICIAL_COLORS = listOf(
  ['#000000', 'device.color.black'],
  ['#bd3c4b', 'device.color.red'],
  ['#ff6d0f', 'device.color.orange'],
  ['#ffd200', 'device.color.yellow'],
  ['#6dcb99', 'device.color.green'],
  ['#00bcb5', 'device.color.cyan'],
  ['#485dc5', 'device.color.blue'],
  ['#9f60b5', 'device.color.purple'],
)

/** Colours for pens of the user's own. */
export const PALETTE = listOf(
  ['#ffffff', 'device.color.white'],
  ['#B2C8FA', 'device.color.water_blue'],
  ['#6CD4F9', 'device.color.light_blue'],
  ['#AFEFE5', 'device.color.light_green'],
  ['#DDEC9A', 'device.color.light_grass_green'],
  ['#FFF6AA', 'device.color.light_yellow'],
  ['#FFCF9D', 'device.color.light_orange'],
  ['#FDB9B4', 'device.color.light_red'],
  ['#FFAED4', 'device.color.light_pink'],
  ['#BD90FF', 'device.color.light_purple'],
  ['#A1A1A1', 'device.color.grey'],
  ['#287CF6', 'device.color.lake_blue'],
  ['#0396CC', 'device.color.azure'],
  ['#04C131', 'device.color.green'],
  ['#A9D22B', 'device.color.grass_green'],
  ['#F5E41B', 'device.color.yellow'],
  ['#FF7E24', 'device.color.orange'],
  ['#FB4144', 'device.color.red'],
  ['#F5429D', 'device.color.pink'],
  ['#7930EE', 'device.color.purple'],
  ['#050505', 'device.color.black'],
  ['#0A37AB', 'device.color.dark_blue'],
  ['#03587A', 'device.color.daisy'],
  ['#0F581A', 'device.color.dark_green'],
  ['#5C7019', 'device.color.olive_green'],
  ['#DB9228', 'device.color.dark_yellow'],
  ['#884916', 'device.color.brown'],
  ['#A10000', 'device.color.dark_red'],
  ['#991458', 'device.color.pink_purple'],
  ['#360D74', 'device.color.dark_purple'],
)
