import { kitServices } from './services'

export type KitMessageKey = 'confirm' | 'cancel' | 'additional' | 'close' | 'loading' | 'clear' | 'delete' | 'choose'

const order: KitMessageKey[] = ['confirm', 'cancel', 'additional', 'close', 'loading', 'clear', 'delete', 'choose']

const texts: Record<string, string[]> = {
  en: ['OK', 'Cancel', 'More', 'Close', 'Loading', 'Clear', 'Delete', 'Choose'],
  zh: ['确定', '取消', '更多', '关闭', '加载中', '清除', '删除', '请选择'],
  'zh-hant': ['確定', '取消', '更多', '關閉', '載入中', '清除', '刪除', '請選擇'],
  de: ['OK', 'Abbrechen', 'Mehr', 'Schließen', 'Wird geladen', 'Leeren', 'Löschen', 'Auswählen'],
  es: ['Aceptar', 'Cancelar', 'Más', 'Cerrar', 'Cargando', 'Borrar', 'Eliminar', 'Elegir'],
  fr: ['OK', 'Annuler', 'Plus', 'Fermer', 'Chargement', 'Effacer', 'Supprimer', 'Choisir'],
  it: ['OK', 'Annulla', 'Altro', 'Chiudi', 'Caricamento', 'Cancella', 'Elimina', 'Scegli'],
  ja: ['OK', 'キャンセル', 'その他', '閉じる', '読み込み中', 'クリア', '削除', '選択'],
  ko: ['확인', '취소', '더 보기', '닫기', '불러오는 중', '지우기', '삭제', '선택'],
  ru: ['ОК', 'Отмена', 'Ещё', 'Закрыть', 'Загрузка', 'Очистить', 'Удалить', 'Выбрать'],
  uk: ['ОК', 'Скасувати', 'Більше', 'Закрити', 'Завантаження', 'Очистити', 'Видалити', 'Вибрати'],
  nl: ['OK', 'Annuleren', 'Meer', 'Sluiten', 'Laden', 'Wissen', 'Verwijderen', 'Kiezen'],
  pt: ['OK', 'Cancelar', 'Mais', 'Fechar', 'Carregando', 'Limpar', 'Excluir', 'Escolher'],
  sl: ['V redu', 'Prekliči', 'Več', 'Zapri', 'Nalaganje', 'Počisti', 'Izbriši', 'Izberi'],
}

/** The kit's own few words, which need no language table of the application. */
export function kitMessage(key: KitMessageKey): string {
  const language = kitServices.language()
  const table = texts[language.toLowerCase()] ?? texts[language.split('-')[0]] ?? texts.en
  return table[order.indexOf(key)]
}
