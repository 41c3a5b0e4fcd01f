// One scheduled task: what it does, when it runs next, how it has been doing, and all that can be done with it.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { Stack } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useLanguage, useT } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import { isRunActive, runsOf } from '@/tarn/live/tasks'
import { QUICK_MS } from '@/ui/consent/touches'
import { ask, reportFailure, tell, titleAfter } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { fromHere } from '@/ui/navigation/fromHere'
import { HeaderButton } from '@/ui/navigation/headerPieces'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsButton, SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { TaskFormSheet } from '../form/TaskFormSheet'
import { formFromTask } from '../form/taskForm'
import { userAgrees } from '../form/useSaveTask'
import { mayRun, useTaskSwitch } from '../useTaskSwitch'
import { useTasks } from '../useTasks'
import { useTaskTargetsNow } from '../useTaskTargets'
import { HowItRuns } from './HowItRuns'
import { Runs } from './Runs'
import { Summary } from './Summary'
import { TextSheet } from './TextSheet'
import { folded, pageWords } from './taskWords'
import { useOpenRun } from './useOpenRun'
import { useTaskReadings } from './useTaskReadings'
import { WatchFacts } from './WatchFacts'

export function ScheduledTaskScreen() {
  const { automationId } = useAddressParams<{ automationId: string }>()
  const { snapshot, ...told } = useTasks()
  const [formOpen, setFormOpen] = useState(false)
  const task = snapshot.tasks.find(({ id }) => id === automationId)
  const { runs: all } = snapshot
  const runs = useMemo(() => runsOf({ runs: all }, automationId), [all, automationId])
  return (
    <>
      {task ? (
        <TaskPage key={task.id} task={task} runs={runs} onEdit={() => setFormOpen(true)} />
      ) : (
        <NoTask {...told} />
      )}
      {/* What was typed outlives a task that is deleted meanwhile. */}
      <TaskFormSheet open={formOpen} onClose={() => setFormOpen(false)} task={task ?? null} />
    </>
  )
}

function NoTask({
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
          <Missing reason={error} onRetry={refresh} />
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

const READ_AT_ONCE = 8

interface TaskPageProps {
  task: AutomationTask
  runs: readonly AutomationRun[]
  onEdit: () => void
}

function TaskPage({ task, runs, onEdit }: TaskPageProps) {
  const t = useT()
  const language = useLanguage()
  const { command } = useConnection()
  const { id, name, prompt, watch } = task
  const { busy, run } = useOneAtATime({ atLeastMs: QUICK_MS })
  const targets = useTaskTargetsNow()
  const target = targets.find(each => each.id === task.projectId)
  const { memory, usage } = useTaskReadings(id, task.iterationCount)
  const [shown, setShown] = useState<'prompt' | 'memory' | null>(null)
  const openRun = useStableCallback(useOpenRun(task, targets))
  const turn = useTaskSwitch()

  const show = (text: typeof shown) => {
    haptics.selection()
    setShown(text)
  }
  const hide = useStableCallback(async ({ id: runId }: AutomationRun) => {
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
  const reading = useOneAtATime()
  const readAll = (unread: readonly AutomationRun[]) =>
    void reading.run(t('Could not change the task'), async () => {
      const left = [...unread]
      const readOn = async () => {
        for (let next = left.shift(); next; next = left.shift())
          await command('automations.markRunRead', { runId: next.id, unread: false })
      }
      // A task that runs every minute has hundreds, and the computer may be far away.
      await Promise.all(Array.from({ length: READ_AT_ONCE }, readOn))
    })
  const remove = async () => {
    haptics.warning()
    const question = {
      title: t('Delete this task?'),
      message: t('Its schedule stops. Conversations from earlier runs are kept.'),
      confirm: t('Delete'),
      destructive: true,
    }
    if (!(await ask(question))) return
    const goOn = fromHere()
    await run(t('Could not delete the task'), async () => {
      await command('automations.delete', { id, seen: task })
      goOn(leaveScreen)
    })
  }

  const decide = (accept: boolean) =>
    void run(t('Could not change the task'), async () => {
      if (accept && !(await userAgrees(formFromTask(task, task.projectId)))) return
      await command('automations.resolveProposal', { id, accept, seen: task })
    })

  const edit = <HeaderButton icon="edit" label={t('Edit task')} onPress={onEdit} />
  return (
    <>
      <Stack.Screen options={{ title: name, ...androidBackHeader(name, edit) }} />
      <SettingsPage>
        <Summary
          task={task}
          target={target}
          active={runs.find(isRunActive)}
          usage={usage}
          busy={busy}
          onSwitch={on => turn(task, on)}
          onRun={() =>
            void run(
              // The computer says why, as when its Tarnbot was archived a moment ago.
              failure => tell(titleAfter(failure, t('Could not run the task')), saidFailure(failure)),
              async () => {
                if (await mayRun(task)) await command('automations.runNow', { id, seen: task })
              },
            )
          }
          onStop={({ id: runId }) => void command('automations.cancelRun', { runId })}
          onDecide={decide}
        />
        <SettingsHeading>{t('What it does')}</SettingsHeading>
        <SettingsCard>
          <SettingsRow label={t('Instructions')} value={folded(prompt)} onPress={() => show('prompt')} />
        </SettingsCard>
        {watch && <WatchFacts watch={watch} name={name} />}
        <Runs
          runs={runs}
          onReadAll={reading.busy ? undefined : readAll}
          onPress={openRun}
          onLongPress={hide}
        />
        <HowItRuns task={task} target={target} memory={memory} onMemory={() => show('memory')} />
        <SettingsButton
          tone="destructive"
          icon="trash"
          label={t('Delete task')}
          disabled={busy}
          onPress={() => void remove()}
        />
      </SettingsPage>
      <TextSheet
        open={shown !== null}
        onClose={() => setShown(null)}
        title={shown === 'memory' ? pageWords(language, 'memory') : t('Instructions')}
        text={shown === 'memory' ? memory : prompt}
      />
    </>
  )
}
