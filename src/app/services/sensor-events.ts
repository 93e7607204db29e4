import type { BridgeEvent } from '../bridge/broker'
import { DFService, SilentService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

interface StoredSensorEvent {
  id: string
  eventName: string
  jsonData: string
}

/** Analytics events that wait for the internet. */
export class SensorEventDatabaseService extends SilentService {
  constructor() {
    super('lmrDatabase')
  }

  getAllSensorEventInfo = () => this.request<StoredSensorEvent[]>('getAllSensorEventInfo', {}, HOST_LIMIT_MS)
  insertSensorEventInfo = (info: StoredSensorEvent) => this.request('insertSensorEventInfo', { info }, HOST_LIMIT_MS)
  deleteAllSensorEventInfo = () => this.request('deleteAllSensorEventInfo', {}, HOST_LIMIT_MS)
}

/** Analytics events that the host raises. */
export class SensorsTrackService extends DFService {
  track: ((eventName: string, data: any) => void) | undefined

  constructor() {
    super('lmrSensorsTrack')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    this.track?.(eventName, data)
  }
}
