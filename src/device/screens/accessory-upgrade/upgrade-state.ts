import { reactive } from 'vue'
import type { UpdateCheckResult } from '@/app/cloud/versions'
import { services } from '@/app/services'
import type { AccessoryModel } from './accessory-link'

export interface UpgradeState {
  step: 'select' | 'connect' | 'upgrade'
  accessory?: AccessoryModel
  /** A link that was just made is watched for a while before it counts. */
  link: 'none' | 'connecting' | 'watched' | 'connected' | 'failed' | 'mismatch'
  /** Whether the link may be dead without a word: after a failure it is made anew. */
  isDoubtful: boolean
  isChecking: boolean
  isInBootLoader: boolean
  version: string
  serialNumber: string
  found?: UpdateCheckResult
  /** The user is asked whether to install what was found. */
  isOffered: boolean
  upgrade: 'none' | 'running' | 'done' | 'failed'
  percent: number
  /** Count of what the user has begun: only the last of it may go on. */
  attempts: number
}

export const createUpgradeState = (): UpgradeState =>
  reactive<UpgradeState>({
    step: 'select',
    accessory: undefined,
    link: 'none',
    isDoubtful: false,
    isChecking: false,
    isInBootLoader: false,
    version: '',
    serialNumber: '',
    found: undefined,
    isOffered: false,
    upgrade: 'none',
    percent: 0,
    attempts: 0,
  })

/** Ends what earlier attempts still wait for. Answers whether this one is the last, as often as it is asked. */
export function beginAttempt(state: UpgradeState): () => boolean {
  state.attempts++
  const own = state.attempts
  return () => own === state.attempts
}

export const showToast = (msg: string, icon = 'info'): void =>
  void services.modal.showToast({ msg, icon, duration: 2000 })
