// A browser would have to load it with the start, for whoever reads English too. The start waits for it where it is
// shown (`src/start.web.tsx`).
import type { TextTable } from './translate'

export const chineseNow = (): TextTable | null => null
