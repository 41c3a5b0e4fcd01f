// Browsers already keep the page clear of the phone's bars and corners. The inset at the top only separates the first
// row from the edge.
import type { ReactNode } from 'react'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'

const INSETS = { top: 8, right: 0, bottom: 0, left: 0 }

export function SafeAreaProvider({ children }: { children: ReactNode }) {
  return <SafeAreaInsetsContext value={INSETS}>{children}</SafeAreaInsetsContext>
}
