/*
 * Keeps the training flag, with localStorage as its memory: a fresh answer is stored first, and
 * the flag is then read from there.
 */
import { appLogger } from '@/app/log/app-logger'
import { ref } from 'vue'
import { fetchSafetyTrainingStatus } from '@/app/cloud/endpoints'
import { getStoredUToken } from '@/app/cloud/token'

const STORED = 'learningStatus'

/** Whether the user has finished the safety training. */
export const isTrainingFinished = ref(false)

export async function updateTrainingStatus(): Promise<void> {
  try {
    if (getStoredUToken()) localStorage.setItem(STORED, String((await fetchSafetyTrainingStatus()).isFinish))
  } catch (error) {
    appLogger.warn('the safety training is not known', error)
  }
  // Without a token, or after a failed request, the answer stored earlier counts.
  isTrainingFinished.value = localStorage.getItem(STORED) === 'true'
}
