import { services } from './services'

/** Shows that something takes its time. Until it has ended, no tap reaches the page. */
export async function whileLoading<T>(msg: string, run: () => Promise<T>, uniqueId?: string): Promise<T> {
  const options = { layout: 'vertical', duration: 0, forbidClick: true, uniqueId } as const
  const toast = services.modal.showToast({ icon: 'loading', msg, ...options })
  try {
    return await run()
  } finally {
    toast.close()
  }
}
