// The list in a sheet about a page, while it loads, when it failed, and when there is nothing.
import type { ReactNode } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { space, useColors } from '@/ui/theme/theme'

interface SheetListProps {
  loading: boolean
  error: string | null
  onRetry: () => unknown
  isEmpty: boolean
  emptyText: string
  children: ReactNode
}

/**
 * The order of the checks sets what wins: loading hides an error, and an error hides the list even
 * if there are items. The text for an empty list therefore appears only after a successful answer.
 * LoadableList differs in that it shows the items together with the error.
 */
export function SheetList({ loading, error, onRetry, isEmpty, emptyText, children }: SheetListProps) {
  const t = useT()
  const { muted } = useColors()
  if (loading) return <ActivityIndicator color={muted} style={{ padding: space.xxxl }} />
  // Null and an empty string both count as no error.
  if (error)
    return (
      <View style={{ alignItems: 'center', gap: space.lg, padding: space.xl }}>
        <AppText tone="danger" style={CENTERED_TEXT}>
          {error}
        </AppText>
        <PillButton label={t('Try again')} onPress={() => void onRetry()} />
      </View>
    )
  if (!isEmpty) return children
  return (
    <AppText tone="muted" style={[CENTERED_TEXT, { padding: space.xxl }]}>
      {emptyText}
    </AppText>
  )
}
