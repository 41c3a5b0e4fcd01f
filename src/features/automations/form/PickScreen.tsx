// Page with the options for one field of the form on the edit page.
import { Stack } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { useT } from '@/i18n'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { useTasks } from '../useTasks'
import { Choices } from './Choices'
import { type TaskFormDraft, useDraft } from './taskDraft'
import { isTaskOptionField, TASK_FIELD_TITLES, type TaskOptionField } from './taskFields'
import { useTaskFormChoices } from './useTaskFormChoices'

/**
 * Shows the options for the field named in the route and writes the choice to the shared draft.
 * The edit page must have started that draft before it opens this page. Without a draft, or with
 * an unknown field name, only the header appears.
 */
export function PickScreen() {
  const t = useT()
  const { field } = useRouteParams<{ field?: string }>()
  const draft = useDraft()
  const title = isTaskOptionField(field) ? t(TASK_FIELD_TITLES[field]) : t('Options')
  return (
    <SettingsPage>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      {draft && isTaskOptionField(field) && <Picker field={field} draft={draft} />}
    </SettingsPage>
  )
}

function Picker({ field, draft }: { field: TaskOptionField; draft: TaskFormDraft }) {
  // Subscribes to the draft, so the selected option follows changes made elsewhere. The last
  // argument is the snapshot for server rendering.
  const { form } = useSyncExternalStore(draft.subscribe, draft.snapshot, draft.snapshot)
  const task = useTasks().snapshot.tasks.find(({ id }) => id === form.id)
  // Only the options for the model and the effort depend on the models, so the other fields don't
  // ask for them.
  const choices = useTaskFormChoices(form, task, { needsModels: field === 'model' || field === 'effort' })
  return (
    <Choices
      field={field}
      form={form}
      choices={{ ...choices, isFullPage: true }}
      onChoose={change => {
        // The draft is changed before the page closes. An empty change, from a tap on the selected
        // option, closes it too.
        draft.change(change)
        leaveScreen()
      }}
    />
  )
}
