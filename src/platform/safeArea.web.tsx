// A browser's page has no status bar above it: without a little room the first row would touch the edge.
import { type ReactNode, useMemo } from 'react'
import { SafeAreaInsetsContext, SafeAreaProvider, useSafeAreaInsets } from 'react-native-safe-area-context'

const LEAST_TOP = 8

export function ScreenEdges({ children }: { children: ReactNode }) {
  return (
    <SafeAreaProvider>
      <RoomAbove>{children}</RoomAbove>
    </SafeAreaProvider>
  )
}

function RoomAbove({ children }: { children: ReactNode }) {
  const { top, right, bottom, left } = useSafeAreaInsets()
  const insets = useMemo(
    () => ({ top: Math.max(top, LEAST_TOP), right, bottom, left }),
    [top, right, bottom, left],
  )
  return <SafeAreaInsetsContext value={insets}>{children}</SafeAreaInsetsContext>
}
