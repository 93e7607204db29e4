/** Two builds of the machine, which differ below their beds. */
export type SubType = '001' | '004'

const SUB_TYPES: readonly string[] = ['001', '004'] satisfies SubType[]

/** The build by its serial number; nothing for one that nobody knows yet. */
export function knownSubType(snCode: string): SubType | undefined {
  const type = snCode.slice(7, 10)
  return SUB_TYPES.includes(type) ? (type as SubType) : undefined
}

export const subTypeOf = (snCode: string): SubType => knownSubType(snCode) ?? '001'

/** Newer machines measure with a probe of their own, older ones with the camera on the head. */
export type Gauge = 'camera' | 'probe'

const WITH_PROBE = ['KVQJ307', 'KVQJ308', 'KVQJ309', 'KVQJ310']

export const gaugeOf = ({ snCode, hasProbe }: { snCode: string; hasProbe?: boolean }): Gauge =>
  hasProbe || WITH_PROBE.some((start) => snCode.startsWith(start)) ? 'probe' : 'camera'
