import { postMessageToMain } from '@/app/services/post-message'

const THREE_DAYS = 3 * 24 * 60 * 60 * 1000

/** Offers the safety training, unless it was taken, or offered within the last days. */
export function offerTraining(): void {
  const isRecent = Date.now() - Number(localStorage.getItem('lastWatchTime')) < THREE_DAYS
  if (isRecent || localStorage.getItem('learningStatus') === 'true') return
  postMessageToMain('showLearningGuide')
  localStorage.setItem('lastWatchTime', String(Date.now()))
}
