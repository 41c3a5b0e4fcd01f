// Page of one scheduled task: what it does, when it runs next, its past runs, and all actions.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { Stack } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useLanguage, useT } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { activeRun, runsOf } from '@/tarn/live/automationTasks'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { ask, failureDialogTitle, reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { HeaderButton } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsButton, SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { TaskFormSheet } from '../form/TaskFormSheet'
import { formFromTask } from '../form/taskForm'
import { confirmTaskRisks } from '../form/useSaveTask'
import { confirmRisksOfDismissedSuggestion, useSetTaskEnabled } from '../useSetTaskEnabled'
import { useTasks } from '../useTasks'
import { usePolledTaskTargets } from '../useTaskTargets'
import { CopyableTextSheet } from './CopyableTextSheet'
import { TaskRunList } from './TaskRunList'
import { TaskRunSettings } from './TaskRunSettings'
import { TaskStatusCard } from './TaskStatusCard'
import { TaskWatchDetails } from './TaskWatchDetails'
import { formatTaskPageText, toSingleLine } from './taskTexts'
import { useAgentMemoryAndUsage } from './useAgentMemoryAndUsage'
import { useTaskRunOpener } from './useTaskRunOpener'

/**
 * Finds the task named by the route in the shared snapshot and shows its page, or a placeholder
 * while there is no such task. The page sends the user's actions to the computer as commands and
 * does not change the task locally; it draws whatever task and runs the snapshot hands down. The
 * edit form is kept here, outside the page, so that it survives when the task disappears. Running,
 * deleting and deciding on a proposal share one guard, while marking runs as read has its own.
 */
export function ScheduledTaskScreen() {
  const { automationId } = useRouteParams<{ automationId: string }>()
  const { snapshot, ...tasksResult } = useTasks()
  const [formOpen, setFormOpen] = useState(false)
  // Undefined both before the tasks have loaded and after this one was deleted. The placeholder
  // tells these cases apart.
  const task = snapshot.tasks.find(({ id }) => id === automationId)
  const { runs: allRuns } = snapshot
  // Depends on the runs alone and not on the whole snapshot, so that other changes in the snapshot
  // do not produce a new array.
  const runs = useMemo(() => runsOf({ runs: allRuns }, automationId), [allRuns, automationId])
  return (
    <>
      {task ? (
        <TaskPage
          key={task.id}
          task={task}
          runs={runs}
          runToStop={activeRun(snapshot, task.id)}
          onEdit={() => setFormOpen(true)}
        />
      ) : (
        <TaskPlaceholder {...tasksResult} />
      )}
      {/* Also mounted without a task, so that typed text isn't lost if the task is deleted in the meantime. */}
      <TaskFormSheet open={formOpen} onClose={() => setFormOpen(false)} task={task ?? null} />
    </>
  )
}

/**
 * The order of the checks matters. An error comes first, since a retry is then more useful than a
 * claim that the task is gone. That claim needs loaded to be true, because until then a missing
 * task may just not have arrived yet; the skeleton covers this time.
 */
function TaskPlaceholder({
  loaded,
  error,
  refresh,
}: Pick<ReturnType<typeof useTasks>, 'loaded' | 'error' | 'refresh'>) {
  const t = useT()
  const title = t('Scheduled tasks')
  return (
    <>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      <SettingsPage>
        {error ? (
          <MissingContentNotice reason={error} onRetry={refresh} />
        ) : loaded ? (
          <SettingsNote>{t('This task is no longer on the computer.')}</SettingsNote>
        ) : (
          <View style={{ gap: space.lg }}>
            <SkeletonCard />
            <SkeletonCard />
          </View>
        )}
      </SettingsPage>
    </>
  )
}

/**
 * Upper limit for the requests that one "Mark all as read" has under way at the same time.
 */
const MAX_PARALLEL_REQUESTS = 8

interface TaskPageProps {
  task: AutomationTask
  runs: readonly AutomationRun[]
  runToStop: AutomationRun | undefined
  onEdit: () => void
}

/**
 * Mounted with the task's id as its key, so an open sheet or a busy state does not carry over to
 * another task.
 */
function TaskPage({ task, runs, runToStop, onEdit }: TaskPageProps) {
  const t = useT()
  const language = useLanguage()
  const { command } = useConnection()
  const { id, name, prompt, watch } = task
  // Shared by running, deleting and deciding, and its busy flag disables their buttons together.
  // Stopping a run and the switch do not go through it.
  const { busy, run } = useOneAtATime({ minBusyMs: MIN_USER_REACTION_MS })
  const targets = usePolledTaskTargets()
  // Undefined if the task's project is not among the known targets, so the components below have
  // to cope without one.
  const target = targets.find(each => each.id === task.projectId)
  const { memory, usage } = useAgentMemoryAndUsage(task, runs)
  // One state for both sheets: there is a single CopyableTextSheet, and this picks its title and
  // text. Null means closed.
  const [openSheet, setOpenSheet] = useState<'prompt' | 'memory' | null>(null)
  const openRun = useStableCallback(useTaskRunOpener(task, targets))
  const setTaskEnabled = useSetTaskEnabled()

  const showText = (text: typeof openSheet) => {
    haptics.selection()
    setOpenSheet(text)
  }
  // Asks first, and then sends the command without waiting for it. The row leaves the list when
  // the snapshot no longer contains it, and a failure is reported in a dialog.
  const hideRun = useStableCallback(async ({ id: runId }: AutomationRun) => {
    const question = {
      title: t('Hide this result?'),
      message: t('The run leaves this list. Its conversation is kept.'),
      confirm: t('Hide'),
    }
    if (!(await ask(question))) return
    command('automations.archiveRun', { runId }).catch(failure =>
      reportFailure(t('Could not hide the result'), failure),
    )
  })
  // A guard of its own, so that marking hundreds of runs does not lock the run and delete buttons.
  // While it is busy, the list gets no callback.
  const markReadAction = useOneAtATime()
  const markAllRead = (unread: readonly AutomationRun[]) =>
    void markReadAction.run(t('Could not change the task'), async () => {
      // A copy, because the workers below empty it and the caller's array must stay as it is.
      const remaining = [...unread]
      // Each of the eight workers takes the next run as soon as its previous request is done.
      // Taking one is synchronous, so no run is sent twice. With 20 runs, eight requests start at
      // once and the other twelve follow one by one; with three runs, five workers end
      // immediately. If a request fails, the whole action counts as failed, but the other workers
      // continue with what remains.
      const markRemaining = async () => {
        for (let next = remaining.shift(); next; next = remaining.shift())
          await command('automations.markRunRead', { runId: next.id, unread: false })
      }
      // Send several requests at once. A task that runs every minute has hundreds of runs, and the connection may be
      // slow.
      await Promise.all(Array.from({ length: MAX_PARALLEL_REQUESTS }, markRemaining))
    })
  const deleteTask = async () => {
    haptics.warning()
    const question = {
      title: t('Delete this task?'),
      message: t('Its schedule stops. Conversations from earlier runs are kept.'),
      confirm: t('Delete'),
      destructive: true,
    }
    // Asked outside the guard, so the page is not busy while the question is open.
    if (!(await ask(question))) return
    // Taken before the request, because the user may go elsewhere while it is under way, and
    // leaving must then not close another screen.
    const ifStillHere = guardNavigation()
    await run(t('Could not delete the task'), async () => {
      // Sends the task as this page shows it. If the command fails, the next line is not reached
      // and the page stays open.
      await command('automations.delete', { id, seen: task })
      ifStillHere(leaveScreen)
    })
  }

  // Accepts or dismisses a task that an agent suggested. Dismissing needs no further question.
  const resolveProposal = (accept: boolean) =>
    void run(t('Could not change the task'), async () => {
      // Accepting lets the task run by itself, so its risks are confirmed first, on the same form
      // data that the edit sheet works with. If the user declines, nothing is sent and the
      // proposal stays pending. This happens inside the guard, so both buttons stay locked during
      // the question.
      if (accept && !(await confirmTaskRisks(formFromTask(task, task.projectId)))) return
      await command('automations.resolveProposal', { id, accept, seen: task })
    })

  const editButton = <HeaderButton icon="edit" label={t('Edit task')} onPress={onEdit} />
  return (
    <>
      <Stack.Screen options={{ title: name, ...androidBackHeader(name, editButton) }} />
      <SettingsPage>
        <TaskStatusCard
          task={task}
          target={target}
          activeRun={runToStop}
          usage={usage}
          busy={busy}
          onSwitch={on => setTaskEnabled(task, on)}
          onRun={() =>
            void run(
              // Show the computer's reason, for example that the Tarnbot was archived a moment ago.
              failure =>
                tell(failureDialogTitle(failure, t('Could not run the task')), detailedFailure(failure)),
              async () => {
                // If this is declined, the action ends without a command and without an error.
                if (await confirmRisksOfDismissedSuggestion(task))
                  await command('automations.runNow', { id, seen: task })
              },
            )
          }
          onStop={({ id: runId }) => void command('automations.cancelRun', { runId })}
          onDecide={resolveProposal}
        />
        <SettingsHeading>{t('What it does')}</SettingsHeading>
        <SettingsCard>
          <SettingsRow
            label={t('Instructions')}
            value={toSingleLine(prompt)}
            onPress={() => showText('prompt')}
          />
        </SettingsCard>
        {watch && <TaskWatchDetails watch={watch} name={name} />}
        <TaskRunList
          runs={runs}
          onMarkAllRead={markReadAction.busy ? undefined : markAllRead}
          onPress={openRun}
          onLongPress={hideRun}
        />
        <TaskRunSettings
          task={task}
          target={target}
          memory={memory}
          onOpenMemory={() => showText('memory')}
        />
        <SettingsButton
          tone="destructive"
          icon="trash"
          label={t('Delete task')}
          disabled={busy}
          onPress={() => void deleteTask()}
        />
      </SettingsPage>
      <CopyableTextSheet
        open={openSheet !== null}
        onClose={() => setOpenSheet(null)}
        title={openSheet === 'memory' ? formatTaskPageText(language, 'memory') : t('Instructions')}
        text={openSheet === 'memory' ? memory : prompt}
      />
    </>
  )
}
