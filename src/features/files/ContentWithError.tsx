// Shows an error above content that stays visible, for example because the open file was deleted.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import { SettingsNote } from '@/ui/settings/SettingsKit'

interface ContentWithErrorProps {
  /** Null if the content is up to date, or if it shows the error itself. */
  error: string | null
  /** Starts behind the header, or below the error. */
  children: ReactNode
}

export function ContentWithError({ error, children }: ContentWithErrorProps) {
  const headerHeight = use(HeaderHeightContext) ?? 0
  return (
    <View style={{ flex: 1, paddingTop: error ? headerHeight : 0 }}>
      {error && <SettingsNote tone="error">{error}</SettingsNote>}
      <HeaderHeightContext value={error ? 0 : headerHeight}>{children}</HeaderHeightContext>
    </View>
  )
}
