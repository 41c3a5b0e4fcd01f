// Stands where a file would be that can't be shown.
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { Icon } from '@/ui/icons/Icon'
import { useColors, withAlpha } from '@/ui/theme/theme'

interface FileNoticeProps {
  message: string
  /** Where asking again may help. */
  onRetry?: () => void
}

export function FileNotice({ message, onRetry }: FileNoticeProps) {
  const { content } = useColors()
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 }}>
      <Icon name="file" size={64} color={withAlpha(content, 0.25)} strokeWidth={0.8} />
      <Missing reason={message} onRetry={onRetry} />
    </View>
  )
}
