import { existsSync } from 'node:fs'
import { homedir, platform } from 'node:os'
import { join } from 'node:path'

export function systemFontFolders(): string[] {
  const home = homedir()
  const folders: Partial<Record<NodeJS.Platform, string[]>> = {
    win32: [
      join(process.env.WINDIR ?? 'C:\\Windows', 'Fonts'),
      join(process.env.LOCALAPPDATA ?? home, 'Microsoft\\Windows\\Fonts'),
    ],
    darwin: ['/System/Library/Fonts', '/Library/Fonts', join(home, 'Library/Fonts')],
  }
  const unix = ['/usr/share/fonts', '/usr/local/share/fonts', join(home, '.local/share/fonts'), join(home, '.fonts')]
  return (folders[platform()] ?? unix).filter((folder) => existsSync(folder))
}
