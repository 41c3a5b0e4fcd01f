// The list of options of one field of the edit page's form.
import { Stack } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { useT } from '@/i18n'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { useTasks } from '../useTasks'
import { Choices } from './Choices'
import { isTaskField, TASK_FIELD_TITLES, type TaskField } from './fields'
import { type TaskDraft, useDraft } from './taskDraft'
import { useFormSurroundings } from './useFormSurroundings'

export function PickScreen() {
  const t = useT()
  const { field } = useAddressParams<{ field?: string }>()
  const draft = useDraft()
  const title = isTaskField(field) ? t(TASK_FIELD_TITLES[field]) : t('Options')
  return (
    <SettingsPage>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      {draft && isTaskField(field) && <Picker field={field} draft={draft} />}
    </SettingsPage>
  )
}

function Picker({ field, draft }: { field: TaskField; draft: TaskDraft }) {
  const { form } = useSyncExternalStore(draft.subscribe, draft.snapshot, draft.snapshot)
  const task = useTasks().snapshot.tasks.find(({ id }) => id === form.id)
  const around = useFormSurroundings(form, task, { needsModels: field === 'model' || field === 'effort' })
  return (
    <Choices
      field={field}
      form={form}
      around={{ ...around, hasRoom: true }}
      onChoose={change => {
        draft.change(change)
        leaveScreen()
      }}
    />
  )
}
