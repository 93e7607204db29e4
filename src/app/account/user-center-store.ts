import { services } from '../services'

/** The user who is signed in, as screens and extensions read it. */
export const useCenterStore = () => {
  const manager = services.userCenterManager
  return {
    get uToken() {
      return manager.uToken.value
    },
    get userInfo() {
      return manager.userInfo.value
    },
    closeLoginModal: () => manager.closeLoginModal(),
    requestUserInfo: () => manager.requestUserInfo(),
    openLoginModal: (callback?: () => void) => manager.login(callback),
  }
}
