// Texts of the apps' screens that exist as a pair, as the desktop has them too.
import { getLanguage, type Language } from '@/i18n'

/** Reads the language when it is called: the screen around it follows it with `useT`. */
export const mText = (chinese: string, english: string) =>
  // A name in Chinese characters stands between others without blanks.
  getLanguage() === 'zh' ? chinese.replace(/(?<=\p{Script=Han}) (?=\p{Script=Han})/gu, '') : english

export const marketplaceTitle = (language: Language) => (language === 'zh' ? '插件' : 'Plugins')
