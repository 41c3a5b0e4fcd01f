// The button that closes a sheet, a page within a sheet, or a screen. It looks the same everywhere.
import { useT } from '@/i18n'
import { CircleButton } from '../glass/CircleButton'
import { haptics } from '../haptics'
import { useSheetBackHandler } from '../sheets/sheetBackHandler'

interface BackOrCloseButtonProps {
  onPress: () => void
  /** Shows a back arrow, because the user returns to a page of the same kind. Default: a close icon. */
  back?: boolean
  /** Default "Back" or "Close". */
  label?: string
  /** For use over images. */
  light?: boolean
  testID?: string
}

export function BackOrCloseButton({ onPress, back = false, label, light, testID }: BackOrCloseButtonProps) {
  const t = useT()
  useSheetBackHandler(back ? onPress : null)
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
