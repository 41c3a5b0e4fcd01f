// A setting of a model other than its effort, as a switch or as a list of values.
import { tMaybe } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { Section } from '@/ui/choices/Section'
import { SwitchRow } from '@/ui/choices/SwitchRow'
import { thinkingWords } from '../effort/reasoningEffort'
import type { PickerOption } from '../picker/useModelPicker'

interface SettingCardProps {
  option: PickerOption
  /** Not called for the current value. */
  onChange: (value: string) => void
}

export function ModelSettingCard(props: SettingCardProps) {
  return props.option.control === 'switch' ? <SwitchCard {...props} /> : <ListCard {...props} />
}

function SwitchCard({ option, onChange }: SettingCardProps) {
  const [off, on] = option.choices
  return (
    <ChoiceCard>
      <SwitchRow
        label={tMaybe(option.label)}
        value={option.value === on?.value}
        onChange={isOn => {
          const choice = isOn ? on : off
          if (choice) onChange(choice.value)
        }}
      />
    </ChoiceCard>
  )
}

function ListCard({ option, onChange }: SettingCardProps) {
  const label = tMaybe(option.label)
  return (
    <Section title={label}>
      <ChoiceCard radio label={label}>
        {option.choices.map(({ value, label: choiceLabel, warm }) => (
          <RadioRow
            key={value}
            // Don't use `thinkingWords` for access modes: it would label their "auto" like the effort level "auto".
            label={option.id === 'access' ? choiceLabel : thinkingWords(value, choiceLabel)}
            warns={warm}
            checked={value === option.value}
            onPress={() => {
              if (value !== option.value) onChange(value)
            }}
          />
        ))}
      </ChoiceCard>
    </Section>
  )
}
