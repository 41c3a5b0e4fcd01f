// The effort levels of a model as a list. Levels that use up the account's limits faster are shown as warnings.
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { haptics } from '@/ui/haptics'
import { type LabeledSettingValue, shouldWarnAboutEffort, thinkingWords } from './reasoningEffort'

interface EffortChoiceListProps {
  options: readonly LabeledSettingValue[]
  value: string
  onChange: (value: string) => void
  testID?: string
}

export function EffortChoiceList({ options, value, onChange, testID }: EffortChoiceListProps) {
  const t = useT()
  return (
    <ChoiceCard radio label={t('How hard to think')} testID={testID}>
      {options.map(option => (
        <RadioRow
          key={option.value}
          label={thinkingWords(option.value, option.label)}
          warns={shouldWarnAboutEffort(option)}
          checked={option.value === value}
          onPress={() => {
            if (option.value === value) return
            haptics.selection()
            onChange(option.value)
          }}
        />
      ))}
    </ChoiceCard>
  )
}
