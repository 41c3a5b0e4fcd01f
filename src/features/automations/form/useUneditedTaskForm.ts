// The form as it is before the user changes anything. It follows its task, and waits for a place to run in.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useMemo, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useLanguage } from '@/i18n'
import { useTaskTargets } from '../useTaskTargets'
import { formFromTask, formFromTemplate, type NewTaskTemplate, type TaskForm } from './taskForm'

export interface InitialTaskFormSource {
  task?: AutomationTask | null
  template?: NewTaskTemplate | null
  tarnbotId?: string | null
}

export function useUneditedTaskForm({ task, template, tarnbotId }: InitialTaskFormSource): TaskForm {
  const language = useLanguage()
  const target = useDefaultTarget(tarnbotId)
  const [openedAt] = useState(() => new Date())
  // A task that was deleted meanwhile still has its words here.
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

/** The first that is known, for good: lists change their order while a form is open. */
function useDefaultTarget(tarnbotId: string | null | undefined): string {
  const firstProject = useWorkspaceSelector(({ projects }) => projects[0]?.id)
  const firstTarget = useTaskTargets().targets.find(({ offered }) => offered)?.id
  // Right after the pairing the projects may still be on their way.
  const { catalogIsCurrent } = useConnection()
  const found = tarnbotId || firstProject || (catalogIsCurrent && firstTarget) || ''
  const [target, setTarget] = useState(found)
  if (!target && found) setTarget(found)
  return target || found
}
