/*
 * Holds the fixed data by which the machines differ; the machine's constructor looks its entry up
 * by model name. The socket exists when the running version is above lastVersionWithoutSocket, so
 * each entry's own version must stay above that too.
 */
import type { MachineModel } from '../machine'
import { TK_FAMILY } from './family'

export type TkModelName = 'TK1' | 'TK2' | 'TK3'

export interface TkModel extends MachineModel {
  /** Firmware up to this version has no socket. */
  lastVersionWithoutSocket: string
  /**
   * Where this is false, a missing key blocks neither the light nor a job.
   */
  hasKey: boolean
  /** Distance of the light cross to the left of the beam (mm). */
  crossDistance: number
}

/**
 * TK2 and TK3 share this one object, so a change alters both.
 */
const newer = { vectorAcceleration: 1000, rasterAcceleration: 3000, stopAngle: 91 }

export const TK_MODELS: Record<TkModelName, TkModel> = {
  TK1: {
    version: '40.30.015',
    lastVersionWithoutSocket: '40.30.010',
    area: { width: 432, height: 403 },
    limits: { vectorAcceleration: 330, rasterAcceleration: 3000, stopAngle: 91 },
    family: TK_FAMILY,
    isPushedUnnoticed: true,
    hasKey: false,
    crossDistance: 16,
  },
  TK2: {
    version: '40.31.012',
    lastVersionWithoutSocket: '40.31.005',
    area: { width: 430, height: 400 },
    limits: newer,
    family: TK_FAMILY,
    isPushedUnnoticed: true,
    hasKey: false,
    crossDistance: 16,
  },
  TK3: {
    version: '40.33.012',
    lastVersionWithoutSocket: '40.31.005',
    area: { width: 427, height: 387.5 },
    limits: newer,
    family: TK_FAMILY,
    isPushedUnnoticed: true,
    hasKey: true,
    crossDistance: 16.8,
  },
}
