// The scrolling page inside a bottom sheet.
import { StyleSheet } from 'react-native'
import { space } from '@/ui/theme/theme'

export const sheetContentStyles = StyleSheet.create({
  /** As high as its content, and scrolling once the sheet is full. */
  scroll: { flexGrow: 0, flexShrink: 1 },
  page: { paddingHorizontal: space.xl, paddingTop: space.xs, paddingBottom: space.xxl, gap: space.xl },
})
