// The syntax in which the text of a label is written.

/** "markdown" for text in quotes and backticks, "string" for other quoted text, "text" for text without quotes. */
export type LabelType = 'markdown' | 'string' | 'text'

export function normalizeLabelType(value: unknown): LabelType {
  return value === 'string' || value === 'text' ? value : 'markdown'
}
