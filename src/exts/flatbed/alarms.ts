import { drawing, type Alarm } from '@lathmere/framework'

/** An alarm by the name of its text. */
export const alarm = (code: string, msg = code.toLowerCase().replace(' ', '_')): Alarm => ({
  code,
  msg: `device.error.${msg}`,
})

/** The lens under the head, and a swab that wipes it. */
const CLEAN_LENS = drawing(
  320,
  220,
  `<path d="M96 14h104v86l-22 26h-60l-22-26z" fill="#383c49"/><path d="M112 40h72" stroke="#2f9e8f" stroke-width="12"/>
  <ellipse cx="148" cy="138" rx="34" ry="12" fill="#9cd2ff" stroke="#8a8c97" stroke-width="5"/>
  <path d="M290 206l-94-52" stroke="#c9ced9" stroke-width="9"/><path d="M192 152l-26-14" stroke="#fff" stroke-width="20"/>
  <path d="M92 172a60 22 0 0 0 58 18M104 178l-13-8-7 14" stroke="#2fbf5b" stroke-width="6"/>`,
)

const each = (group: string, ...numbers: number[]) => numbers.map((number) => alarm(`${group} ${number}`))

/** The alarms of all these machines. */
export const COMMON_ALARMS: readonly Alarm[] = [
  ...each('Qx06', 0),
  ...each('Qx10', 2),
  ...each('Qx14', 1, 2, 3, 4, 5, 6, 7),
  ...each('Qx20', 1, 2, 3, 4, 5),
  alarm('Qx16'),
  { ...alarm('Wx13', 'wx13_new'), img: CLEAN_LENS },
]

/** The alarms of machines whose laser is cooled by water. */
export const COOLED_ALARMS: readonly Alarm[] = [
  ...each('Qx01', 0, 1, 2),
  ...each('Qx02', 0),
  ...each('Qx03', 0),
  ...each('Qx05', 0, 2),
  ...each('Qx08', 0),
  ...each('Qx09', 0, 1),
  ...each('Qx11', 2),
  ...each('Qx14', 8),
  alarm('Qx17'),
]
