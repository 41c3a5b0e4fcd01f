// How the text of a label is read.

export type LabelType = 'markdown' | 'string' | 'text'

export function normalizeLabelType(value: unknown): LabelType {
  return value === 'string' || value === 'text' ? value : 'markdown'
}
