// Turns a task on and off. The switch itself moves once the computer has done it.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { t } from '@/i18n'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'

export function useTaskSwitch(): (task: AutomationTask, on: boolean) => void {
  const { command } = useConnection()
  const offline = useOffline()
  return useStableCallback(({ id }: AutomationTask, enabled: boolean) => {
    // Half a minute later nobody knows any more what the answer is about.
    if (offline) {
      tell(t('Could not change the task'), t("Can't reach Tarn on your computer."))
      return
    }
    command('automations.setEnabled', { id, enabled }).catch(failure =>
      reportFailure(t('Could not change the task'), failure),
    )
  })
}
