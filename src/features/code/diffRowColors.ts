// Colors of changed lines in diffs, and of changed files in lists.
import { type Scheme, useScheme } from '@/ui/theme/theme'

export interface RowTone {
  /** Background of the line. */
  row: string
  /** Background of the line number. */
  gutter: string
  /** Color of the line number and of the "+" or "−" sign. */
  fg: string
}

export interface DiffTheme {
  status: Record<'modified' | 'added' | 'deleted' | 'untracked', string>
  add: RowTone
  del: RowTone
}

const ADDED_BACKGROUNDS = { row: 'rgba(16, 185, 129, 0.15)', gutter: 'rgba(16, 185, 129, 0.25)' }
const DELETED_BACKGROUNDS = { row: 'rgba(244, 63, 94, 0.15)', gutter: 'rgba(244, 63, 94, 0.25)' }

const THEMES: Record<Scheme, DiffTheme> = {
  dark: {
    status: { modified: '#fbbf24', added: '#6ee7b7', deleted: '#fda4af', untracked: '#38bdf8' },
    add: { ...ADDED_BACKGROUNDS, fg: '#6ee7b7' },
    del: { ...DELETED_BACKGROUNDS, fg: '#fda4af' },
  },
  light: {
    status: { modified: '#b45309', added: '#047857', deleted: '#be123c', untracked: '#0284c7' },
    add: { ...ADDED_BACKGROUNDS, fg: '#047857' },
    del: { ...DELETED_BACKGROUNDS, fg: '#be123c' },
  },
}

export function useDiffTheme(): DiffTheme {
  return THEMES[useScheme()]
}
