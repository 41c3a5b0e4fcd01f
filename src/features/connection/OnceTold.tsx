// Stands around what is said of an empty list of chats, projects or Tarnbots: it is only empty once the computer has
// said so.
import type { ReactNode } from 'react'
import { ActivityIndicator } from 'react-native'
import { space, useColors } from '@/ui/theme/theme'
import { Missing } from './Missing'
import { useConnection } from './useConnection'
import { useNothingSaved } from './useConnectionLine'

export function OnceTold({ children }: { children: ReactNode }) {
  const { muted } = useColors()
  const { connected, catalogIsCurrent, error, refresh } = useConnection()
  const nothingSaved = useNothingSaved()
  if (catalogIsCurrent) return children
  if (nothingSaved) return <Missing reason={nothingSaved} />
  if (connected && error !== null) return <Missing reason={error} onRetry={refresh} />
  return <ActivityIndicator color={muted} style={{ paddingVertical: space.xxxl }} />
}
