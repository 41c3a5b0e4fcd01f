// The list of what one field of a task's form can be.
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { SettingsCard, SettingsChoiceRow, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import { type FormSurroundings, optionsOf, TASK_FIELD_TITLES, type TaskField, whyEmpty } from './fields'
import type { TaskForm } from './taskForm'

interface ChoicesProps {
  field: TaskField
  form: TaskForm
  around: FormSurroundings
  onChoose: (change: Partial<TaskForm>) => void
}

export function Choices({ field, form, around, onChoose }: ChoicesProps) {
  const t = useT()
  const groups = optionsOf(field, form, around)
  if (groups.length === 0) {
    if (field === 'model' && around.catalogError)
      return <Missing reason={around.catalogError} onRetry={around.readCatalog} />
    const why = whyEmpty(field, form, around)
    return why ? <SettingsNote>{why}</SettingsNote> : <ActivityIndicator style={{ marginTop: space.xxl }} />
  }
  return (
    <View>
      <Rows>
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
                    // It may stand for more than one thing, of which the task has its own.
                    onChoose(chosen ? {} : change)
                  }}
                />
              ))}
            </SettingsCard>
          </View>
        ))}
      </Rows>
    </View>
  )
}
