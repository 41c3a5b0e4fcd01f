// Wraps the message for an empty list of chats, projects or Tarnbots. Until the lists are synced, shows a spinner or an
// error instead.
import type { ReactNode } from 'react'
import { ActivityIndicator } from 'react-native'
import { space, useColors } from '@/ui/theme/theme'
import { MissingContentNotice } from './MissingContentNotice'
import { useConnection } from './useConnection'
import { useNotAvailableOfflineMessage } from './useConnectionLine'

export function WhenListsSynced({ children }: { children: ReactNode }) {
  const { muted } = useColors()
  const { connected, catalogIsCurrent, error, refresh } = useConnection()
  const offlineMessage = useNotAvailableOfflineMessage()
  if (catalogIsCurrent) return children
  if (offlineMessage) return <MissingContentNotice reason={offlineMessage} />
  if (connected && error !== null) return <MissingContentNotice reason={error} onRetry={refresh} />
  return <ActivityIndicator color={muted} style={{ paddingVertical: space.xxxl }} />
}
