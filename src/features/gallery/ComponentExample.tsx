// Shows a control in one state, with a caption.
import type { ReactNode } from 'react'
import { View, type ViewStyle } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'

export function ComponentExample({
  name,
  children,
  style,
}: {
  name: string
  children: ReactNode
  style?: ViewStyle
}) {
  return (
    <View style={[{ gap: space.sm }, style]}>
      <AppText variant="caption" tone="muted">
        {name}
      </AppText>
      {children}
    </View>
  )
}

/** Shows controls next to each other and wraps them if necessary. */
export function ComponentExampleRow({ children }: { children: ReactNode }) {
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.lg }}>
      {children}
    </View>
  )
}
