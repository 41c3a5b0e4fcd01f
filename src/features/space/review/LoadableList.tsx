// Shows a list, or that it is loading, empty or incomplete.
import type { ReactNode } from 'react'
import { ActivityIndicator } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

interface LoadableListProps {
  loading: boolean
  /** Why a part of the list is missing. The other items are shown nevertheless. */
  error: string | null
  onRetry: () => unknown
  isEmpty: boolean
  emptyText: string
  children: ReactNode
}

export function LoadableList({ loading, error, onRetry, isEmpty, emptyText, children }: LoadableListProps) {
  const { muted } = useColors()
  if (loading) return <ActivityIndicator color={muted} style={{ padding: space.xxxl }} />
  return (
    <>
      {!isEmpty && children}
      {error ? (
        <MissingContentNotice reason={error} onRetry={onRetry} />
      ) : (
        isEmpty && (
          <AppText tone="muted" style={[CENTERED_TEXT, { padding: space.xxl }]}>
            {emptyText}
          </AppText>
        )
      )}
    </>
  )
}
