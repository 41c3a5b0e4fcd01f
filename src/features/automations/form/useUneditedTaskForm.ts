// Returns the form without the user's changes. It is updated when the task changes, and when a default project or
// Tarnbot becomes known.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useMemo, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useLanguage } from '@/i18n'
import { useTaskTargets } from '../useTaskTargets'
import { formFromTask, formFromTemplate, type TaskForm, type TaskFormTemplate } from './taskForm'

export interface UneditedTaskFormOptions {
  task?: AutomationTask | null
  template?: TaskFormTemplate | null
  tarnbotId?: string | null
}

export function useUneditedTaskForm({ task, template, tarnbotId }: UneditedTaskFormOptions): TaskForm {
  const language = useLanguage()
  const target = useDefaultTarget(tarnbotId)
  const [openedAt] = useState(() => new Date())
  // If the task is deleted in the meantime, the form still shows its last version.
  const [lastTask, setLastTask] = useState(task)
  if (task && task !== lastTask) setLastTask(task)
  const shownTask = task ?? lastTask
  return useMemo(
    () =>
      template && !shownTask
        ? formFromTemplate(template, target, language, openedAt)
        : formFromTask(shownTask, target, openedAt),
    [shownTask, template, target, language, openedAt],
  )
}

/**
 * Returns the default project or Tarnbot for a new task: the first one that becomes known. It stays the same while the
 * form is open, even if the order of the lists changes.
 */
function useDefaultTarget(tarnbotId: string | null | undefined): string {
  const firstProject = useWorkspaceSelector(({ projects }) => projects[0]?.id)
  const firstTarget = useTaskTargets().targets.find(({ canAddTasks }) => canAddTasks)?.id
  // Right after pairing, the projects may not have arrived yet. Wait for them before falling back to a Tarnbot.
  const { catalogIsCurrent } = useConnection()
  const defaultTarget = tarnbotId || firstProject || (catalogIsCurrent && firstTarget) || ''
  const [target, setTarget] = useState(defaultTarget)
  if (!target && defaultTarget) setTarget(defaultTarget)
  return target || defaultTarget
}
