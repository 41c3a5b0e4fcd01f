// A sheet of one scrolling page, with the button that closes it.
import { ScrollView } from 'react-native'
import { BottomSheet, type BottomSheetProps } from './BottomSheet'
import { SheetCloseButton } from './SheetCloseButton'
import { sheetContent } from './sheetContent'

export function PageSheet({ children, ...sheet }: BottomSheetProps) {
  return (
    <BottomSheet headerLeft={<SheetCloseButton onClose={sheet.onClose} />} {...sheet}>
      <ScrollView
        style={sheetContent.scroll}
        contentContainerStyle={sheetContent.page}
        keyboardShouldPersistTaps="handled"
      >
        {children}
      </ScrollView>
    </BottomSheet>
  )
}
