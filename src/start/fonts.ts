import { AppFontManager } from '@/canvas/scene/fonts/app-font-manager'
import { LINE_FONT } from '@/canvas/scene/fonts/line-font'
import type { FontFiles, FontList } from '@/canvas/scene/fonts/types'
import { isBrowser } from '@/app/bridge/platform'
import { fileHelper } from '@/app/files/file-helper'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'

const packages = '/node_modules/@expo-google-fonts'

// Whatever of it is installed; a missing package costs no more than its entries in the menus.
const files = import.meta.glob<string>(
  [
    '/src/canvas/scene/fonts/files/*.{ttf,svg}',
    '/node_modules/@expo-google-fonts/*/**/*_{400Regular,700Bold}.ttf',
    '/node_modules/@expo-google-fonts/{alegreya-sc,lato}/**/*_400Regular_Italic.ttf',
    '/node_modules/@expo-google-fonts/{grandstander,lato}/**/*_700Bold_Italic.ttf',
    '/node_modules/@expo-google-fonts/{alegreya-sc,caveat,dancing-script,grandstander,space-grotesk}/**/*_500Medium.ttf',
    '/node_modules/@expo-google-fonts/{caveat,dancing-script,space-grotesk}/**/*_600SemiBold.ttf',
    '/node_modules/@expo-google-fonts/{atma,grandstander,space-grotesk}/**/*_300Light.ttf',
    '/node_modules/@expo-google-fonts/grandstander/**/*_{100Thin,300Light_Italic}.ttf',
    '/node_modules/@fontsource/{combo,stardos-stencil}/files/*-latin-{400,700}-normal.woff',
  ],
  { eager: true, query: '?url', import: 'default', exhaustive: true },
)

const builtIn = Object.values(files)
const RECORDS = 'font-records.json'

const platforms: [RegExp, string][] = [
  [/^Win/, 'win32'],
  [/^Mac/, 'darwin'],
]

const fontFiles: FontFiles = {
  platform: platforms.find(([pattern]) => pattern.test(navigator.platform))?.[1] ?? '',
  builtIn,
  defaultPath: files[`${packages}/lato/400Regular/Lato_400Regular.ttf`],
  fallbackPath: files['/src/canvas/scene/fonts/files/DroidSansFallback.ttf'],
  getSystemPaths: async () => (isBrowser() ? [] : DeApi.getFontPaths()),
  async read(path) {
    if (!builtIn.includes(path)) return fileHelper.readBytes(path)
    const response = await fetch(new URL(path, location.href).href)
    if (!response.ok) throw new Error(`${response.status} ${path}`)
    return new Uint8Array(await response.arrayBuffer())
  },
  getChangeTime: async (path) => (builtIn.includes(path) ? undefined : (await fileHelper.stat(path)).mtimeMs),
  loadRecords: async () => ((await fileHelper.exists(RECORDS)) ? fileHelper.readJSON(RECORDS) : {}),
  saveRecords: (records) => fileHelper.writeJSON(RECORDS, records),
}

/** Lets the screens write in every font that browsers can read; those that are seen get loaded. */
function registerInterfaceFonts(list: FontList): void {
  for (const { fonts } of Object.values(list)) {
    for (const face of Object.values(fonts).flatMap(({ subFontFamilies }) => Object.values(subFontFamilies))) {
      const { type, path, postscriptName, fullName } = face
      if (type === LINE_FONT) continue
      const source = builtIn.includes(path) ? `url("${path}")` : `local("${fullName}"), local("${postscriptName}")`
      document.fonts.add(new FontFace(postscriptName, source))
    }
  }
}

export function createFonts(): AppFontManager {
  const fonts = new AppFontManager({
    files: fontFiles,
    langKey: () => services.localization.local,
    showLossFontsDialog: (request) => services.modal.showLossFontsDialog(request),
  })
  void fonts.fontManager.getGroupedFontList().then(registerInterfaceFonts)
  return fonts
}
