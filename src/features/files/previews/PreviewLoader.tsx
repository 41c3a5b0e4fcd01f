/*
 * Fills the available space with a spinner while a preview is loading.
 */
import { ActivityIndicator } from 'react-native'
import { useColors } from '@/ui/theme/theme'

export function PreviewLoader() {
  return <ActivityIndicator color={useColors().muted} style={{ flex: 1 }} />
}
