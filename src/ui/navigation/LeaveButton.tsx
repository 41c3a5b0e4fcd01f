// The way out of whatever is open: a sheet, a page within it, a screen. It looks the same everywhere.
import { useT } from '@/i18n'
import { CircleButton } from '../glass/CircleButton'
import { haptics } from '../haptics'
import { useSheetBack } from '../sheets/sheetBack'

interface LeaveButtonProps {
  onPress: () => void
  /** Something of the same kind lies beneath. Default: it closes. */
  back?: boolean
  /** Default "Back" or "Close". */
  label?: string
  /** Over pictures. */
  light?: boolean
  testID?: string
}

export function LeaveButton({ onPress, back = false, label, light, testID }: LeaveButtonProps) {
  const t = useT()
  useSheetBack(back ? onPress : null)
  return (
    <CircleButton
      icon={back ? 'back' : 'close'}
      label={label ?? t(back ? 'Back' : 'Close')}
      light={light}
      testID={testID}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
    />
  )
}
