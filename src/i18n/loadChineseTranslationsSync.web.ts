// In a browser, everybody would have to download the Chinese texts with the app, even to use it in English. Instead,
// `src/start.web.tsx` waits for them if the app is in Chinese.
import type { TranslationTable } from './translate'

export const loadChineseTranslationsSync = (): TranslationTable | null => null
