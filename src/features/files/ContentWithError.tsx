// Shows an error above content that stays visible, for example because the open file was deleted.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import type { QueryResultWithPendingUpdate } from '@/features/connection/useStableQuery'
import { SettingsNote } from '@/ui/settings/SettingsKit'

interface ContentWithErrorProps {
  query: Pick<QueryResultWithPendingUpdate<unknown>, 'data' | 'isOutdated' | 'refusal'>
  /** Starts behind the header, or below the error. */
  children: ReactNode
}

export function ContentWithError({ query, children }: ContentWithErrorProps) {
  const { data, isOutdated, refusal } = query
  // Without data, the content shows the error itself. The button for a newer version would cover the error.
  const error = data !== null && !isOutdated ? refusal : null
  const headerHeight = use(HeaderHeightContext) ?? 0
  return (
    // No view around the content: in browsers, the header's fade would then lie over HTML pages.
    <>
      {error && (
        <View style={{ paddingTop: headerHeight, zIndex: 1 }}>
          <SettingsNote tone="error">{error}</SettingsNote>
        </View>
      )}
      <HeaderHeightContext value={error ? 0 : headerHeight}>{children}</HeaderHeightContext>
    </>
  )
}
