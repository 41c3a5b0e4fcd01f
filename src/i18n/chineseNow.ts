// Phones have the Chinese table for the first frame that needs it, and never read it before.
import type { TextTable } from './translate'

export const chineseNow = (): TextTable | null => (require('./zh/zh') as typeof import('./zh/zh')).zh
