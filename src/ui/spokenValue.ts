// Lets a row that is named by its label also say its value: "Usage and limits", and then "80% used".
import { useId } from 'react'
import { Platform } from 'react-native'

export interface Spoken {
  /** For the row. */
  row: object
  /** For the words that it shows as its value. */
  value: { id?: string }
}

const SILENT: Spoken = { row: {}, value: {} }

export function useSpokenValue(text: string | undefined): Spoken {
  const id = useId()
  if (!text) return SILENT
  // Browsers have values for fields only: a button is described by what stands in it.
  if (Platform.OS === 'web') return { row: { 'aria-describedby': id }, value: { id } }
  return { row: { accessibilityValue: { text } }, value: {} }
}
