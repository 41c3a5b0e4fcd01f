// A browser keeps its page clear of the phone's bars and corners; without a little room the first row would touch
// the edge.
import type { ReactNode } from 'react'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'

const INSETS = { top: 8, right: 0, bottom: 0, left: 0 }

export function SafeAreaProvider({ children }: { children: ReactNode }) {
  return <SafeAreaInsetsContext value={INSETS}>{children}</SafeAreaInsetsContext>
}
