// A card with models to choose from.
import { tMaybe, useLanguage } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import type { ModelPick } from '../modelSettings'
import { isSameCatalogModel, type ModelRow, modelDescription } from '../picker/modelRows'

interface ModelChoiceCardProps {
  rows: readonly ModelRow[]
  choice?: ModelPick
  onChoose: (row: ModelRow) => void
  /** Shows what each model is good for. */
  showsDescriptions?: boolean
  disabled?: boolean
  label: string
  testID?: string
}

export function ModelChoiceCard(props: ModelChoiceCardProps) {
  const { rows, choice, onChoose, showsDescriptions = false, disabled, label, testID } = props
  const language = useLanguage()
  return (
    <ChoiceCard radio label={label} testID={testID}>
      {rows.map(row => (
        <RadioRow
          key={`${row.harness}\n${row.id}`}
          label={tMaybe(row.name)}
          detail={showsDescriptions ? modelDescription(row, language) : null}
          // Never check the default row. The model that it stands for is also in the list, and is checked there.
          checked={!row.isDefaultRow && isSameCatalogModel(row, choice)}
          disabled={disabled}
          onPress={() => onChoose(row)}
        />
      ))}
    </ChoiceCard>
  )
}
