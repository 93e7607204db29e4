import type { Request } from '@lathmere/framework'
import { prepareForSpot } from './lights'
import type { Vr3Session } from './session'
import { wakeUp } from './waking'

/** Photographs the whole bed. */
export async function photographBed(session: Vr3Session, request: Request): Promise<Blob> {
  await wakeUp(session)
  await session.calls.setExposure()
  return session.calls.photo(request)
}

/** Photographs the infrared spot, by which the material can be measured. */
export async function photographSpot(session: Vr3Session): Promise<Blob> {
  await wakeUp(session)
  await prepareForSpot(session, true)
  try {
    return await session.calls.photo({})
  } finally {
    await prepareForSpot(session, false)
  }
}
