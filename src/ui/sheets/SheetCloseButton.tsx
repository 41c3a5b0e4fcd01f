// Closes a sheet from its header.
import { useT } from '@/i18n'
import { CircleButton } from '../glass/CircleButton'
import { haptics } from '../haptics'

export function SheetCloseButton({ onClose }: { onClose: () => void }) {
  const t = useT()
  return (
    <CircleButton
      icon="close"
      label={t('Close')}
      onPress={() => {
        // The feedback comes before `onClose`, so it doesn't depend on what closing does, such as
        // removing this button.
        haptics.selection()
        onClose()
      }}
    />
  )
}
