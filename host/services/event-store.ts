import { join } from 'node:path'
import type { CreateService } from '../bridge/service'
import { JsonStore } from './json-store'

interface StoredEvent {
  id: number
  eventName: string
  jsonData: string
}

/** Analytics events that wait for a network. */
export const createEventStoreService: CreateService = ({ folders }) => {
  const store = new JsonStore<StoredEvent>(join(folders.root, 'analytics-events.json'))
  return {
    name: 'lmrDatabase',
    methods: {
      getAllSensorEventInfo: () => store.items,
      async insertSensorEventInfo({ info }: { info: Omit<StoredEvent, 'id'> }) {
        store.items.push({ ...info, id: (store.items.at(-1)?.id ?? 0) + 1 })
        await store.save()
        return true
      },
      async deleteAllSensorEventInfo() {
        await store.replace([])
        return true
      },
    },
  }
}
