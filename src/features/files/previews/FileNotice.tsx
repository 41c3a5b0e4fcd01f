// Stands where a file would be that can't be shown.
import { View } from 'react-native'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { useColors, withAlpha } from '@/ui/theme/theme'

export function FileNotice({ message }: { message: string }) {
  const { content } = useColors()
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20, padding: 24 }}>
      <Icon name="file" size={64} color={withAlpha(content, 0.25)} strokeWidth={0.8} />
      <AppText tone="muted" style={CENTERED_TEXT}>
        {message}
      </AppText>
    </View>
  )
}
