import { protectedStorage } from '@/app/files/protected-storage'

const keyOf = (network: string) => 'wifi_pw' + network
const FLAG = 'ls_is_save_pw'

/** The passwords of home networks that the user wants to have remembered. */
export const homePasswords = {
  get areKept(): boolean {
    return localStorage.getItem(FLAG) === '1'
  },
  set areKept(kept) {
    localStorage.setItem(FLAG, kept ? '1' : '0')
  },

  async read(network: string): Promise<string> {
    const key = keyOf(network)
    const kept = await protectedStorage.get<string>(key)
    // Earlier versions left it where everybody can read it.
    const plain = localStorage.getItem(key)
    if (plain === null) return kept ?? ''
    if (kept === undefined) await protectedStorage.set(key, plain)
    localStorage.removeItem(key)
    return kept ?? plain
  },

  save(network: string, password: string): Promise<void> {
    localStorage.removeItem(keyOf(network))
    return protectedStorage.set(keyOf(network), password)
  },
}
