// A browser would have to load it with the start, for whoever reads English too. The start waits for it where it is
// shown (`src/start.web.tsx`).
import type { TranslationTable } from './translate'

export const loadChineseTranslationsSync = (): TranslationTable | null => null
