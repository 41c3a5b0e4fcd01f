// Finds scheduled tasks that agents' command-line tools have on the computer, and imports them into Tarn.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import type { ExternalCliTask, TaskTarget } from '@/tarn/methods/automationMethods'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useOneAtATime } from '@/ui/useOneAtATime'

const NO_TASKS: readonly ExternalCliTask[] = []

export interface ImportableTasksState {
  foundTasks: readonly ExternalCliTask[]
  isImporting: boolean
  /** Searches again. If that fails, the known tasks stay. */
  discover: () => Promise<void>
  /**
   * Imports these tasks if they are still as displayed. The computer enables them immediately, so the user must have
   * seen them.
   */
  importTasks: (tasks: readonly ExternalCliTask[]) => Promise<void>
}

interface ImportableTasksOptions {
  tarnbotId: string | undefined
  targets: readonly TaskTarget[]
  /** Called before the dialog with the result opens. */
  onImported: () => void
}

export function useImportableTasks({
  tarnbotId,
  targets,
  onImported,
}: ImportableTasksOptions): ImportableTasksState {
  const t = useT()
  const { command } = useConnection()
  const firstProject = useWorkspaceSelector(({ projects }) => projects[0]?.id)
  const { data, refresh: discover } = useRemote('automations.discoverExternal')
  const { busy, run } = useOneAtATime()

  const importTasks = (tasks: readonly ExternalCliTask[]) =>
    run(t('Could not import tasks'), async () => {
      const projectId = tarnbotId ?? firstProject ?? targets.find(({ canAddTasks }) => canAddTasks)?.id
      const { imported } = await command('automations.importExternal', {
        seen: tasks,
        ...(projectId && { projectId }),
      })
        // If the computer rejects the import, load the list again, because agents may have changed these tasks.
        .catch(failure => refreshIfRefusedAndRethrow(failure, discover))
      haptics.success()
      onImported()
      await discover()
      if (imported.length > 0) tell(t('Imported {count} scheduled tasks', { count: imported.length }))
    })
  return { foundTasks: data?.unimported ?? NO_TASKS, isImporting: busy, discover, importTasks }
}
