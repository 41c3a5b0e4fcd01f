// The syntax in which the text of a label is written.

export type LabelType = 'markdown' | 'string' | 'text'

export function normalizeLabelType(value: unknown): LabelType {
  return value === 'string' || value === 'text' ? value : 'markdown'
}
