// The page that makes a scheduled task or changes one. Its lists of options are pages of their own.

import { Stack, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { ActivityIndicator, View } from 'react-native'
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
import type { TaskField } from './fields'
import { HowRows } from './HowRows'
import { scheduleFromForm } from './savedTask'
import { startDraft, type TaskDraft, useOwnDraft } from './taskDraft'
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
  const { draft, form, isWritten, isLeftOver } = useOwnDraft(name, useFreshForm({ task, tarnbotId }))
  useEffect(() => startDraft(draft), [draft])
  const title = form.id ? t('Edit task') : t('New task')
  const leave = useStableCallback(async () => {
    if (await mayDiscard(isWritten)) leaveScreen()
  })
  useWritten(isWritten)
  useWayBack(isWritten, leave)
  return (
    <SettingsPage>
      <Stack.Screen options={{ title, ...androidBackHeader(title, null, false, leave) }} />
      {isLeftOver && <SettingsNote>{t('Your last changes were not saved')}</SettingsNote>}
      {form.id || !automationId ? (
        <Fields draft={draft} form={form} task={task} />
      ) : (
        <ActivityIndicator style={{ marginTop: space.xxxl }} />
      )}
    </SettingsPage>
  )
}

interface FieldsProps {
  draft: TaskDraft
  form: TaskForm
  task: Parameters<typeof useFormSurroundings>[1]
}

function Fields({ draft, form, task }: FieldsProps) {
  const t = useT()
  const router = useRouter()
  const around = useFormSurroundings(form, task)
  const { saving, save } = useSaveTask(draft, t('Could not save the task'), leaveScreen, task)
  const pick = (field: TaskField) => {
    // Another page may have begun one since.
    startDraft(draft)
    router.push({ pathname: '/automations/pick', params: { field } })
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
          onChangeText={prompt => draft.change({ prompt })}
        />
        <TypedField
          prose
          label={t('Name')}
          title=""
          placeholder={t('Name (optional)')}
          maxLength={160}
          returnKeyType="done"
          value={form.name}
          onChangeText={name => draft.change({ name })}
        />
      </View>
      <SettingsHeading>{t('When')}</SettingsHeading>
      <WhenFields form={form} onChange={draft.change} onPick={pick} hasZone />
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
        onPress={() => void save()}
      />
      {problem && <SettingsNote>{problem}</SettingsNote>}
    </>
  )
}
