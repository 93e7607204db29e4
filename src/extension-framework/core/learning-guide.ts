const THREE_DAYS = 3 * 24 * 60 * 60 * 1000

/** The safety training was taken, or offered within the last days. */
export const isLearningGuideRecent = (): boolean =>
  localStorage.getItem('learningStatus') === 'true' ||
  Date.now() - Number(localStorage.getItem('lastWatchTime')) < THREE_DAYS
