// Lists the tabs of the agent's browser, or the windows of the computer, so that the user can switch to another one.
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { EmergencyStopButton } from './EmergencyStopButton'

interface TabOrWindowPickerSheetProps {
  open: boolean
  onClose: () => void
  title: string
  options: RemoteSessionControls['pickerOptions']
  /** Called when the user has switched to an option that wasn't selected before. */
  onSelectionChange: () => void
  /** Only set while there are agents to stop. */
  onStop?: () => void
}

export function TabOrWindowPickerSheet({
  open,
  onClose,
  title,
  options,
  onSelectionChange,
  onStop,
}: TabOrWindowPickerSheetProps) {
  const t = useT()
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={title}
      headerRight={onStop && <EmergencyStopButton onPress={onStop} />}
      maxHeight="65%"
      backdropLabel={t('Close')}
    >
      <ChoiceCard radio label={title}>
        {options.map(option => (
          <RadioRow
            key={option.key}
            label={option.title}
            detail={option.sub}
            checked={option.selected}
            onPress={() => {
              if (option.select() && !option.selected) onSelectionChange()
              onClose()
            }}
          />
        ))}
      </ChoiceCard>
    </ScrollableSheet>
  )
}
