// Lets a row that is named by its label also say its value: "Usage and limits", and then "80% used".
import { useId } from 'react'
import { Platform } from 'react-native'
import type { t } from '@/i18n'
import { spokenTogether } from '@/i18n/spokenTogether'

export interface Spoken {
  /** For the row. */
  row: { 'aria-describedby'?: string; accessibilityValue?: { text?: string } }
  /** For the words that it shows as its value. */
  value: { id?: string }
}

/** TalkBack keeps reading the last value unless the new one has a text, even if that is null. */
const NO_VALUE: object = Platform.OS === 'android' ? { accessibilityValue: { text: null } } : {}
const SILENT: Spoken = { row: NO_VALUE, value: {} }

export function useSpokenValue(text: string | null | undefined): Spoken {
  const id = useId()
  if (!text) return SILENT
  // Browsers have values for fields only: a button is described by what stands in it.
  if (Platform.OS === 'web') return { row: { 'aria-describedby': id }, value: { id } }
  return { row: { accessibilityValue: { text } }, value: {} }
}

/** The row's props where it shows several values in different places. Takes the `t` of `useT`. */
export function spokenRow(say: typeof t, ...values: readonly Spoken[]): Spoken['row'] {
  const rows = values.map(({ row }) => row)
  if (Platform.OS === 'web') {
    const ids = rows.flatMap(row => row['aria-describedby'] ?? [])
    return ids.length > 0 ? { 'aria-describedby': ids.join(' ') } : {}
  }
  const text = spokenTogether(say, ...rows.map(row => row.accessibilityValue?.text))
  return text ? { accessibilityValue: { text } } : NO_VALUE
}
