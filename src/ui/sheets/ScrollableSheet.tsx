// A bottom sheet with a scrolling page and a close button.
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '../navigation/BackOrCloseButton'
import { BottomSheet, type BottomSheetProps } from './BottomSheet'
import { sheetContentStyles } from './sheetContentStyles'

/**
 * `sheet` is spread after `headerLeft`, so a caller that passes its own `headerLeft` replaces the
 * close button. `children` is taken out first, because it belongs inside the scroll view.
 */
export function ScrollableSheet({ children, ...sheet }: BottomSheetProps) {
  return (
    <BottomSheet headerLeft={<BackOrCloseButton onPress={sheet.onClose} />} {...sheet}>
      <ScrollView style={sheetContentStyles.scroll} contentContainerStyle={sheetContentStyles.page}>
        {children}
      </ScrollView>
    </BottomSheet>
  )
}
