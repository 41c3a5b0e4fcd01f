// Lets a row that is named by its label also say its value: "Usage and limits", and then "80% used".
import { useId } from 'react'
import { Platform } from 'react-native'
import type { t } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'

export interface AccessibilityValueProps {
  /** For the row. */
  rowProps: { 'aria-describedby'?: string; accessibilityValue?: { text?: string } }
  /** For the words that it shows as its value. */
  valueProps: { id?: string }
}

/** TalkBack keeps reading the last value unless the new one has a text, even if that is null. */
const NO_VALUE: object = Platform.OS === 'android' ? { accessibilityValue: { text: null } } : {}
const NO_VALUE_PROPS: AccessibilityValueProps = { rowProps: NO_VALUE, valueProps: {} }

export function useAccessibilityValue(text: string | null | undefined): AccessibilityValueProps {
  const id = useId()
  if (!text) return NO_VALUE_PROPS
  // Browsers have values for fields only: a button is described by what stands in it.
  if (Platform.OS === 'web') return { rowProps: { 'aria-describedby': id }, valueProps: { id } }
  return { rowProps: { accessibilityValue: { text } }, valueProps: {} }
}

/** The row's props where it shows several values in different places. Takes the `t` of `useT`. */
export function spokenRow(
  say: typeof t,
  ...values: readonly AccessibilityValueProps[]
): AccessibilityValueProps['rowProps'] {
  const rows = values.map(({ rowProps }) => rowProps)
  if (Platform.OS === 'web') {
    const ids = rows.flatMap(row => row['aria-describedby'] ?? [])
    return ids.length > 0 ? { 'aria-describedby': ids.join(' ') } : {}
  }
  const text = joinAccessibilityLabel(say, ...rows.map(row => row.accessibilityValue?.text))
  return text ? { accessibilityValue: { text } } : NO_VALUE
}
