// List of options for one field of a task's form.
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { SettingsCard, SettingsChoiceRow, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import {
  noOptionsReason,
  optionGroupsOf,
  TASK_FIELD_TITLES,
  type TaskFormChoices,
  type TaskOptionField,
} from './taskFields'
import type { TaskForm } from './taskForm'

/**
 * Shows the options of one field as radio cards, one card per group, and reports the choice as a
 * partial form. Storing the change and leaving the page are up to the caller. The groups are
 * worked out from the form and the choices on each render. If there are none, an error with a
 * retry, a reason or a spinner takes their place.
 */
interface ChoicesProps {
  field: TaskOptionField
  form: TaskForm
  choices: TaskFormChoices
  /**
   * Receives an empty object when the user taps the selected option, so the caller can still close
   * the page.
   */
  onChoose: (change: Partial<TaskForm>) => void
}

export function Choices({ field, form, choices, onChoose }: ChoicesProps) {
  const t = useT()
  // Only one group may lack a title, and titles must differ, because the title or else the field
  // name is the React key.
  const groups = optionGroupsOf(field, form, choices)
  if (groups.length === 0) {
    // Only the model field offers a retry. For other fields, a catalog error falls through to the
    // reason or the spinner.
    if (field === 'model' && choices.catalogError)
      return <MissingContentNotice reason={choices.catalogError} onRetry={choices.reloadCatalog} />
    const reason = noOptionsReason(field, form, choices)
    return reason ? (
      <SettingsNote>{reason}</SettingsNote>
    ) : (
      <ActivityIndicator style={{ marginTop: space.xxl }} />
    )
  }
  return (
    <View>
      <LazyRows>
        {groups.map(({ title, options }, index) => (
          <View key={title ?? field}>
            {title && <SettingsHeading first={index === 0}>{title}</SettingsHeading>}
            <SettingsCard
              radio
              label={title ?? t(TASK_FIELD_TITLES[field])}
              inset={options[0]?.icon ? undefined : space.xl}
            >
              {options.map(({ id, change, chosen, ...row }) => (
                <SettingsChoiceRow
                  key={id}
                  {...row}
                  selected={chosen}
                  onPress={() => {
                    haptics.selection()
                    // Selecting the current option again changes nothing, because an option can stand for several
                    // values. For example, "Its own copy" is selected for both "auto" and "worktree".
                    onChoose(chosen ? {} : change)
                  }}
                />
              ))}
            </SettingsCard>
          </View>
        ))}
      </LazyRows>
    </View>
  )
}
