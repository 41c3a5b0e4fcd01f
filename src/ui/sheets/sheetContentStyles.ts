// Styles for a scrolling page in a bottom sheet.
import { StyleSheet } from 'react-native'
import { space } from '@/ui/theme/theme'

export const sheetContentStyles = StyleSheet.create({
  /** As high as its content. It scrolls if the sheet can't grow any further. */
  scroll: { flexGrow: 0, flexShrink: 1 },
  page: { paddingHorizontal: space.xl, paddingTop: space.xs, paddingBottom: space.xxl, gap: space.xl },
})
