// Turns a task on or off. The switch on the screen moves only when the computer has confirmed the change.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useRef } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { formFromTask } from './form/taskForm'
import { confirmTaskRisks } from './form/useSaveTask'

/**
 * Asks the user to confirm the risks of a suggested task that the user dismissed earlier. All other tasks need no
 * confirmation here.
 */
export const confirmRisksOfDismissedSuggestion = async (task: AutomationTask): Promise<boolean> =>
  task.proposalState !== 'dismissed' || task.enabled || confirmTaskRisks(formFromTask(task, ''))

export function useSetTaskEnabled(): (task: AutomationTask, on: boolean) => void {
  const { command } = useConnection()
  /**
   * The newest press for each task. Without a connection, a switch doesn't move for seconds, and users press it again.
   */
  const newestPressByTask = useRef(new Map<string, object>())
  return useStableCallback(async (task: AutomationTask, enabled: boolean) => {
    if (enabled && !(await confirmRisksOfDismissedSuggestion(task))) return
    const press = {}
    newestPressByTask.current.set(task.id, press)
    command('automations.setEnabled', { id: task.id, enabled, seen: task }).catch(failure => {
      // Ignore failures of earlier presses: they say nothing about the task's current state.
      if (newestPressByTask.current.get(task.id) === press)
        reportFailure(t('Could not change the task'), failure)
    })
  })
}
