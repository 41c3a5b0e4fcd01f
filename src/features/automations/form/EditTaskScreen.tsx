// The page that makes a scheduled task or changes one. Its lists of options are pages of their own.

import { Stack, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import type { Edits } from '@/features/sessions/edits'
import type { KeptValue } from '@/features/sessions/keptFields'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { untilChosen } from '@/features/sessions/overtaken'
import { useWayBack } from '@/features/shell/useWayBack'
import { useT } from '@/i18n'
import { scheduleWords } from '@/tarn/words/tasks'
import { TypedField } from '@/ui/forms/FormField'
import { mayDiscard, useWritten } from '@/ui/forms/mayDiscard'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsButton, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { useTasks } from '../useTasks'
import { TYPED_TITLES, taskEdits } from './changesShape'
import type { TaskField } from './fields'
import { HowRows } from './HowRows'
import { scheduleFromForm } from './savedTask'
import { changeDraft, openDraft, ownChanges, refreshDraft, startDraft, useOwnDraft } from './taskDraft'
import type { TaskForm } from './taskForm'
import { useFormSurroundings } from './useFormSurroundings'
import { useFreshForm } from './useFreshForm'
import { useSaveTask } from './useSaveTask'
import { unsaidProblem, WhenFields } from './WhenFields'

export function EditTaskScreen() {
  const t = useT()
  const { automationId, tarnbotId } = useAddressParams<{ automationId?: string; tarnbotId?: string }>()
  const { snapshot } = useTasks()
  const task = automationId ? snapshot.tasks.find(({ id }) => id === automationId) : undefined
  const name = `task page:${automationId ?? ''}:${tarnbotId ?? ''}`
  const [edits, kept] = useKeptWhileOpen(name, taskEdits)
  const form = useDraftOf(!automationId || task !== undefined, useFreshForm({ task, tarnbotId }), edits, kept)
  const title = form?.id ? t('Edit task') : t('New task')
  const isWritten = edits !== null
  const [isLeftOver] = useState(isWritten)
  const leave = useStableCallback(async () => {
    if (await mayDiscard(isWritten)) leaveScreen()
  })
  useWritten(isWritten)
  useWayBack(isWritten, leave)
  return (
    <SettingsPage>
      <Stack.Screen options={{ title, ...androidBackHeader(title, null, false, leave) }} />
      {isLeftOver && isWritten && form?.id && (
        <SettingsNote>{t('Your last changes were not saved')}</SettingsNote>
      )}
      {form ? (
        <Fields name={name} form={form} task={task} />
      ) : (
        <ActivityIndicator style={{ marginTop: space.xxxl }} />
      )}
    </SettingsPage>
  )
}

/** The draft is this page's own from when it is ready until another page begins one. */
function useDraftOf(
  isReady: boolean,
  fresh: TaskForm,
  edits: Edits<TaskForm> | null,
  kept: KeptValue<Edits<TaskForm>>,
): TaskForm | null {
  const [owner] = useState(() => ({}))
  const [hasBegun, setHasBegun] = useState(false)
  useEffect(() => {
    if (hasBegun) return refreshDraft(fresh, owner, edits)
    if (!isReady) return
    startDraft(fresh, owner, kept)
    setHasBegun(true)
  }, [hasBegun, isReady, fresh, owner, edits, kept])
  return useOwnDraft(owner)
}

interface FieldsProps {
  /** The form's own. */
  name: string
  form: TaskForm
  task: Parameters<typeof useFormSurroundings>[1]
}

function Fields({ name, form, task }: FieldsProps) {
  const t = useT()
  const router = useRouter()
  const around = useFormSurroundings(form, task)
  const { saving, save } = useSaveTask(name, t('Could not save the task'), leaveScreen, task)
  const pick = (field: TaskField) => router.push({ pathname: '/automations/pick', params: { field } })
  const submit = async () => {
    // What was made of a new one while it stayed open is the user's own.
    if (form.id) await untilChosen(openDraft, openDraft.now()?.fresh ?? form, TYPED_TITLES)
    const draft = openDraft.now()
    if (draft) await save(ownChanges(), draft.fresh)
  }
  const problem = unsaidProblem(form)
  const { kind, triggerMode } = form
  return (
    <>
      <SettingsHeading first>{t('What should it do?')}</SettingsHeading>
      <View style={{ gap: space.lg }}>
        <TypedField
          prose
          lines={4}
          label={t('What should it do?')}
          title=""
          placeholder={t("Summarise yesterday's commits and anything that looks risky.")}
          value={form.prompt}
          onChangeText={prompt => changeDraft({ prompt })}
        />
        <TypedField
          prose
          label={t('Name')}
          title=""
          placeholder={t('Name (optional)')}
          maxLength={160}
          returnKeyType="done"
          value={form.name}
          onChangeText={name => changeDraft({ name })}
        />
      </View>
      <SettingsHeading>{t('When')}</SettingsHeading>
      <WhenFields form={form} onChange={changeDraft} onPick={pick} hasZone />
      {triggerMode === 'schedule' && kind !== 'cron' && (
        <SettingsNote>
          {kind === 'manual'
            ? t('It runs only when you tap Run now.')
            : kind === 'keep'
              ? t('This schedule was set on the computer. Pick another to replace it.')
              : scheduleWords(scheduleFromForm(form))}
        </SettingsNote>
      )}
      <SettingsHeading>{t('How it runs')}</SettingsHeading>
      <HowRows form={form} onPick={pick} around={around} />
      <SettingsButton
        tone="primary"
        label={saving ? t('Saving…') : form.id ? t('Save') : t('Create task')}
        disabled={saving}
        onPress={() => void submit()}
      />
      {problem && <SettingsNote>{problem}</SettingsNote>}
    </>
  )
}
