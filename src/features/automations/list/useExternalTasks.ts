// Scheduled tasks that agents' own command-line tools keep on the computer, and how they become Tarn's.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import type { ExternalCliTask, TaskTarget } from '@/tarn/methods/automations'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useOneAtATime } from '@/ui/useOneAtATime'

const NO_TASKS: readonly ExternalCliTask[] = []

export interface ImportableTasks {
  foundTasks: readonly ExternalCliTask[]
  isImporting: boolean
  /** Keeps what is known when it fails. */
  discover: () => Promise<void>
  /** Only as they were shown: the computer turns them on at once. */
  importTasks: (tasks: readonly ExternalCliTask[]) => Promise<void>
}

interface ExternalTasksOptions {
  tarnbotId: string | undefined
  targets: readonly TaskTarget[]
  /** Called before the result is told. */
  onImported: () => void
}

export function useImportableTasks({
  tarnbotId,
  targets,
  onImported,
}: ExternalTasksOptions): ImportableTasks {
  const t = useT()
  const { command } = useConnection()
  const firstProject = useWorkspaceSelector(({ projects }) => projects[0]?.id)
  const { data, refresh: discover } = useRemote('automations.discoverExternal')
  const { busy, run } = useOneAtATime()

  const importTasks = (tasks: readonly ExternalCliTask[]) =>
    run(t('Could not import tasks'), async () => {
      const projectId = tarnbotId ?? firstProject ?? targets.find(({ offered }) => offered)?.id
      const { imported } = await command('automations.importExternal', {
        seen: tasks,
        ...(projectId && { projectId }),
      })
        // Agents write them, and may have given one of them another name or time.
        .catch(failure => refreshIfRefusedAndRethrow(failure, discover))
      haptics.success()
      onImported()
      await discover()
      if (imported.length > 0) tell(t('Imported {count} scheduled tasks', { count: imported.length }))
    })
  return { foundTasks: data?.unimported ?? NO_TASKS, isImporting: busy, discover, importTasks }
}
