// A sheet of one scrolling page, with the button that closes it.
import { ScrollView } from '@/ui/lists/ScrollView'
import { LeaveButton } from '../navigation/LeaveButton'
import { BottomSheet, type BottomSheetProps } from './BottomSheet'
import { sheetContent } from './sheetContent'

export function PageSheet({ children, ...sheet }: BottomSheetProps) {
  return (
    <BottomSheet headerLeft={<LeaveButton onPress={sheet.onClose} />} {...sheet}>
      <ScrollView style={sheetContent.scroll} contentContainerStyle={sheetContent.page}>
        {children}
      </ScrollView>
    </BottomSheet>
  )
}
