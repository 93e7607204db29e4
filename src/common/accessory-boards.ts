/** Names of the accessories' firmware packages where versions are asked for. */
export const ACCESSORY_FIRMWARE_ID = {
  AirPump1: 'lmr-airpump1.0-firmware',
  AirPump2: 'lmr-airpump2.0-firmware',
  ExtinguisherBoxV1_5: 'lmr-extinguisherBox-firmware',
  DuctFan: 'lmr-ductFan-firmware',
  BigPurifier: 'lmr-bigPurifier-firmware',
  Dongle: 'lmr-dongle-firmware',
  DuctFanBlueModule: 'lmr-ductFanBlueModule-firmware',
  BigPurifierBlueModule: 'lmr-bigPurifierBlueModule-firmware',
} as const

/** Packages without a name are shown by their id. */
export const ACCESSORY_FIRMWARE_NAMES: Record<string, string> = {
  [ACCESSORY_FIRMWARE_ID.AirPump1]: 'Quorvel Zephra Assist',
  [ACCESSORY_FIRMWARE_ID.AirPump2]: 'Quorvel Zephra Compressor',
  [ACCESSORY_FIRMWARE_ID.ExtinguisherBoxV1_5]: 'Quorvel Emberguard Kit',
  [ACCESSORY_FIRMWARE_ID.DuctFan]: 'Quorvel Aerwall™ RV2',
  [ACCESSORY_FIRMWARE_ID.BigPurifier]: 'Quorvel Aerwall™ KT2',
  [ACCESSORY_FIRMWARE_ID.Dongle]: 'Quorvel Linkstick',
}

export interface AccessoryBoard {
  /** Its working name, which nobody is shown. */
  label: string
  /** Id of its firmware package. */
  key: string
  /** The first and third byte of its address. */
  type: number
  subType: number
  /** Finds the build number in the version that it reports. */
  versionMatch: RegExp
  verifyLength: readonly [number, number]
  maxChunkLength?: number
  noBootLoaderUpgradeMode?: true
  /** Boards of one accessory are upgraded together. */
  togetherUpgrade?: string
  params: { filename: string; burnType: string }
  /** The fields of the request that has the machine pass the file on. */
  data: { machine: string; type: string; blockID: string; blockLen: string; offset?: string }
}

const board = (
  label: string,
  key: string,
  [type, subType]: [number, number],
  versionMatch: RegExp,
  burnType: string,
  data: AccessoryBoard['data'],
  more: Partial<AccessoryBoard> = {},
): AccessoryBoard => ({
  label,
  key,
  type,
  subType,
  versionMatch,
  data,
  ...more,
  verifyLength: [2048, 128],
  params: { filename: 'mcu_firmware.bin', burnType },
})

/** The boards inside the accessories. Machines take the offsets as the texts that they are. */
export const ACCESSORY_BOARDS: readonly AccessoryBoard[] = [
  board('智能气泵1.0', ACCESSORY_FIRMWARE_ID.AirPump1, [61, 91], /40.208\.(\d+)\.3D28/, '8', {
    machine: '208',
    type: '735B',
    blockID: '3D28',
    blockLen: '64',
    offset: '2048',
  }),
  board(
    '智能气泵2.0',
    ACCESSORY_FIRMWARE_ID.AirPump2,
    [64, 93],
    /40.210\.(\d+)\.4028/,
    '6',
    { machine: '210', type: '735D', blockID: '4028', blockLen: '24', offset: '2048' },
    { maxChunkLength: 24 },
  ),
  board(
    '灭火盒子1.5代',
    ACCESSORY_FIRMWARE_ID.ExtinguisherBoxV1_5,
    [50, 82],
    /40.203\.(\d+)\.3224/,
    '7',
    { machine: '203', type: '7352', blockID: '3224', blockLen: '64' },
    { noBootLoaderUpgradeMode: true },
  ),
  board(
    '管道风机',
    ACCESSORY_FIRMWARE_ID.DuctFan,
    [70, 99],
    /40.213\.(\d+)\.4622/,
    '7',
    { machine: '213', type: '7363', blockID: '4622', blockLen: '128', offset: '0x800' },
    { togetherUpgrade: '7' },
  ),
  board(
    '大净化器',
    ACCESSORY_FIRMWARE_ID.BigPurifier,
    [69, 96],
    /40.212\.(\d+)\.4528/,
    '8',
    { machine: '212', type: '7360', blockID: '4528', offset: '2048', blockLen: '64' },
    { togetherUpgrade: '8' },
  ),
  board(
    '大净化器蓝牙模组',
    ACCESSORY_FIRMWARE_ID.BigPurifierBlueModule,
    [69, 96],
    /40.215\.(\d+)\.4837/,
    '9',
    { machine: '215', type: '7360', blockID: '4528', offset: '2048', blockLen: '64' },
    { togetherUpgrade: '81' },
  ),
]

export const boardOf = (key: string): AccessoryBoard => ACCESSORY_BOARDS.find((board) => board.key === key)!

/** The link between a machine and its accessories has no board that is upgraded. */
export const DONGLE = { type: 71, subType: 100 }

const CLASS = 0x73

/** Five bytes that stand before each command to an accessory. */
export const accessoryAddress = ({ type, subType }: { type: number; subType: number }) => [type, CLASS, subType, 1, 0]
