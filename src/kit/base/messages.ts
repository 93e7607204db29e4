import { kitServices } from './services'

export type KitMessageKey = 'confirm' | 'cancel' | 'additional' | 'close' | 'loading' | 'clear'

const order: KitMessageKey[] = ['confirm', 'cancel', 'additional', 'close', 'loading', 'clear']

const texts: Record<string, string[]> = {
  en: ['OK', 'Cancel', 'More', 'Close', 'Loading', 'Clear'],
  zh: ['确定', '取消', '更多', '关闭', '加载中', '清除'],
  'zh-hant': ['確定', '取消', '更多', '關閉', '載入中', '清除'],
  de: ['OK', 'Abbrechen', 'Mehr', 'Schließen', 'Wird geladen', 'Leeren'],
  es: ['Aceptar', 'Cancelar', 'Más', 'Cerrar', 'Cargando', 'Borrar'],
  fr: ['OK', 'Annuler', 'Plus', 'Fermer', 'Chargement', 'Effacer'],
  it: ['OK', 'Annulla', 'Altro', 'Chiudi', 'Caricamento', 'Cancella'],
  ja: ['OK', 'キャンセル', 'その他', '閉じる', '読み込み中', 'クリア'],
  ko: ['확인', '취소', '더 보기', '닫기', '불러오는 중', '지우기'],
  ru: ['ОК', 'Отмена', 'Ещё', 'Закрыть', 'Загрузка', 'Очистить'],
  uk: ['ОК', 'Скасувати', 'Більше', 'Закрити', 'Завантаження', 'Очистити'],
  sl: ['V redu', 'Prekliči', 'Več', 'Zapri', 'Nalaganje', 'Počisti'],
}

/** The kit's own few words, which need no language table of the application. */
export function kitMessage(key: KitMessageKey): string {
  const language = kitServices.language()
  const table = texts[language.toLowerCase()] ?? texts[language.split('-')[0]] ?? texts.en
  return table[order.indexOf(key)]
}
