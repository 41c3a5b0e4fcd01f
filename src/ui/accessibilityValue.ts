// Lets screen readers announce the value of a row after its label: "Usage and limits", and then "80% used".
import { useId } from 'react'
import { Platform } from 'react-native'
import type { t } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'

export interface AccessibilityValueProps {
  /** Props for the row. */
  rowProps: { 'aria-describedby'?: string; accessibilityValue?: { text?: string } }
  /** Props for the text that shows the value. */
  valueProps: { id?: string }
}

/**
 * Removes the value from a row. On Android, this needs an explicit `text: null`, or else TalkBack would keep reading
 * the last value.
 */
const NO_VALUE: object = Platform.OS === 'android' ? { accessibilityValue: { text: null } } : {}
const NO_VALUE_PROPS: AccessibilityValueProps = { rowProps: NO_VALUE, valueProps: {} }

export function useAccessibilityValue(text: string | null | undefined): AccessibilityValueProps {
  const id = useId()
  if (!text) return NO_VALUE_PROPS
  // In browsers, only form fields can have an accessibility value. A button gets a description instead.
  if (Platform.OS === 'web') return { rowProps: { 'aria-describedby': id }, valueProps: { id } }
  return { rowProps: { accessibilityValue: { text } }, valueProps: {} }
}

/**
 * Combines the props for a row that shows several values in different places. `translate` is the `t` that `useT`
 * returns.
 */
export function combineAccessibilityValues(
  translate: typeof t,
  ...values: readonly AccessibilityValueProps[]
): AccessibilityValueProps['rowProps'] {
  const rows = values.map(({ rowProps }) => rowProps)
  if (Platform.OS === 'web') {
    const ids = rows.flatMap(row => row['aria-describedby'] ?? [])
    return ids.length > 0 ? { 'aria-describedby': ids.join(' ') } : {}
  }
  const text = joinAccessibilityLabel(translate, ...rows.map(row => row.accessibilityValue?.text))
  return text ? { accessibilityValue: { text } } : NO_VALUE
}
