// Page for creating or editing a scheduled task. The options of a field open on a separate page.

import { Stack, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { useT } from '@/i18n'
import { scheduleWords } from '@/tarn/words/formatScheduledTasks'
import { confirmDiscard, useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { DeferredChangeFormField } from '@/ui/forms/FormField'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsButton, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { useTasks } from '../useTasks'
import { RunSettingsRows } from './RunSettingsRows'
import { findTaskFormErrorExceptCron, TaskTriggerFields } from './TaskTriggerFields'
import { startDraft, type TaskFormDraft, useOwnDraft } from './taskDraft'
import type { TaskOptionField } from './taskFields'
import type { TaskForm } from './taskForm'
import { scheduleFromForm } from './taskSaveInput'
import { useSaveTask } from './useSaveTask'
import { useTaskFormChoices } from './useTaskFormChoices'
import { useUneditedTaskForm } from './useUneditedTaskForm'

/**
 * Edits a task through a draft that lives outside the page. The fields write to it with
 * `draft.change`, and `useOwnDraft` returns the resulting form. `startDraft` makes this draft the
 * shared one, from which the options page reads and to which it writes, so a choice made there
 * needs no way back through the route. A successful save leaves the page directly, while going
 * back asks first if there are edits.
 */
export function EditTaskScreen() {
  const t = useT()
  const { automationId, tarnbotId } = useRouteParams<{ automationId?: string; tarnbotId?: string }>()
  const { snapshot } = useTasks()
  // Stays undefined for a new task, and also while the list doesn't contain the requested one. In
  // the second case the form has no id although the route has one, and the page shows a spinner
  // instead of an empty form that would create another task.
  const task = automationId ? snapshot.tasks.find(({ id }) => id === automationId) : undefined
  // Both ids are part of the name, so each combination has its own draft: task "7" gives `task
  // page:7:`, and a new task gives `task page::`. The prefix keeps these drafts apart from those
  // of the sheet, which start with `task:`.
  const formName = `task page:${automationId ?? ''}:${tarnbotId ?? ''}`
  const { draft, form, hasEdits, isRestored } = useOwnDraft(
    formName,
    useUneditedTaskForm({ task, tarnbotId }),
  )
  // An effect, because it changes state outside this component, which must not happen during
  // rendering. React takes the return value of `startDraft` as the cleanup, so it may only be
  // nothing or a function.
  useEffect(() => startDraft(draft), [draft])
  const title = form.id ? t('Edit task') : t('New task')
  // The header button and the intercepted back action share this callback, so both ask the same
  // question. If the user decides to stay, nothing happens.
  const leave = useStableCallback(async () => {
    if (await confirmDiscard(hasEdits)) leaveScreen()
  })
  useUnsavedInput(hasEdits)
  // The header button already calls `leave` itself. This covers going back without it.
  useInterceptBack(hasEdits, leave)
  return (
    <SettingsPage>
      <Stack.Screen options={{ title, ...androidBackHeader(title, null, false, leave) }} />
      {isRestored && <SettingsNote>{t('Your last changes were not saved')}</SettingsNote>}
      {form.id || !automationId ? (
        <TaskFields draft={draft} form={form} task={task} />
      ) : (
        <ActivityIndicator style={{ marginTop: space.xxxl }} />
      )}
    </SettingsPage>
  )
}

interface TaskFieldsProps {
  draft: TaskFormDraft
  form: TaskForm
  /**
   * Taken from the hook's second parameter, so the two types can't drift apart.
   */
  task: Parameters<typeof useTaskFormChoices>[1]
}

/**
 * A component of its own, so that the hooks for the choices and for saving only start once the
 * form is ready to be edited.
 */
function TaskFields({ draft, form, task }: TaskFieldsProps) {
  const t = useT()
  const router = useRouter()
  const choices = useTaskFormChoices(form, task)
  // `leaveScreen` is passed instead of `leave`, because after a save there is nothing left to ask
  // about.
  const { saving, save } = useSaveTask(draft, t('Could not save the task'), leaveScreen, task)
  const openOptions = (field: TaskOptionField) => {
    // Set the shared draft again, because another form may have replaced it since this page opened.
    startDraft(draft)
    router.push({ pathname: '/automations/pick', params: { field } })
  }
  // Problems with a cron expression are left out, because the editor's preview already shows them
  // next to the input. The problem found here doesn't disable the save button, which depends only
  // on `saving`.
  const problem = findTaskFormErrorExceptCron(form)
  // `kind` only counts in the trigger mode "schedule". A note then puts the schedule into words,
  // except for "cron", where the preview does so.
  const { kind, triggerMode } = form
  return (
    <>
      <SettingsHeading first>{t('What should it do?')}</SettingsHeading>
      <View style={{ gap: space.lg }}>
        <DeferredChangeFormField
          prose
          lines={4}
          label={t('What should it do?')}
          title=""
          placeholder={t("Summarise yesterday's commits and anything that looks risky.")}
          value={form.prompt}
          onChangeText={prompt => draft.change({ prompt })}
        />
        <DeferredChangeFormField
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
      <TaskTriggerFields form={form} onChange={draft.change} onPick={openOptions} showsTimezone />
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
      <RunSettingsRows form={form} onPick={openOptions} choices={choices} />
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
