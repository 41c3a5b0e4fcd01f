// Shown instead of a file that can't be displayed.
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { Icon } from '@/ui/icons/Icon'
import { useColors, withAlpha } from '@/ui/theme/theme'

interface FilePreviewNoticeProps {
  message: string
  /** Omitted if trying again can't help. */
  onRetry?: () => void
}

export function FilePreviewNotice({ message, onRetry }: FilePreviewNoticeProps) {
  const { content } = useColors()
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 }}>
      <Icon name="file" size={64} color={withAlpha(content, 0.25)} strokeWidth={0.8} />
      <MissingContentNotice reason={message} onRetry={onRetry} />
    </View>
  )
}
