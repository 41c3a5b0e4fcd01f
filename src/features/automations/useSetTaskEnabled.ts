// Turns a task on and off. The switch itself moves once the computer has done it.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useRef } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { formFromTask } from './form/taskForm'
import { confirmTaskRisks } from './form/useSaveTask'

/** Whoever declined a suggestion has agreed to nothing of it. */
export const confirmSuggestionRisks = async (task: AutomationTask): Promise<boolean> =>
  task.proposalState !== 'dismissed' || task.enabled || confirmTaskRisks(formFromTask(task, ''))

export function useSetTaskEnabled(): (task: AutomationTask, on: boolean) => void {
  const { command } = useConnection()
  /** For each task. Without the link a switch stands still for seconds, and is pressed again. */
  const newestPressByTask = useRef(new Map<string, object>())
  return useStableCallback(async (task: AutomationTask, enabled: boolean) => {
    if (enabled && !(await confirmSuggestionRisks(task))) return
    const press = {}
    newestPressByTask.current.set(task.id, press)
    command('automations.setEnabled', { id: task.id, enabled, seen: task }).catch(failure => {
      // What became of an earlier press says nothing of how the task stands.
      if (newestPressByTask.current.get(task.id) === press)
        reportFailure(t('Could not change the task'), failure)
    })
  })
}
