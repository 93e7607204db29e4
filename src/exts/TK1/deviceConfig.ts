import { deviceCard } from '../tk/device-card'
import { look } from './look'

export const deviceConfig = deviceCard({ ...look, extId: 'TK1', sno: 9, deviceWifi: 'Quorvel_TK1_XXXXXX' })
