// Texts of the apps' screens that exist as a pair, as the desktop has them too.
import { getLanguage, type Language } from '@/i18n'

/** Reads the language when it is called: the screen around it follows it with `useT`. */
export const mText = (chinese: string, english: string) => (getLanguage() === 'zh' ? chinese : english)

export const marketplaceTitle = (language: Language) => (language === 'zh' ? '插件' : 'Plugins')
