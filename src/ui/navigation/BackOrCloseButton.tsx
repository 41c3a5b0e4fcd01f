// The way out of whatever is open: a sheet, a page within it, a screen. It looks the same everywhere.
import { useT } from '@/i18n'
import { CircleButton } from '../glass/CircleButton'
import { haptics } from '../haptics'
import { useSheetBackHandler } from '../sheets/sheetBackHandler'

interface BackOrCloseButtonProps {
  onPress: () => void
  /** Something of the same kind lies beneath. Default: it closes. */
  back?: boolean
  /** Default "Back" or "Close". */
  label?: string
  /** Over pictures. */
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
