// The form as it is before the user changes anything. It follows its task, and waits for a place to run in.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useMemo, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useLanguage } from '@/i18n'
import { useTaskTargets } from '../useTaskTargets'
import { formFromTask, formFromTemplate, type TaskForm, type TaskFormTemplate } from './taskForm'

export interface FormStart {
  task?: AutomationTask | null
  template?: TaskFormTemplate | null
  tarnbotId?: string | null
}

export function useFreshForm({ task, template, tarnbotId }: FormStart): TaskForm {
  const language = useLanguage()
  const target = useDefaultTarget(tarnbotId)
  const [now] = useState(() => new Date())
  // A task that was deleted meanwhile still has its words here.
  const [last, setLast] = useState(task)
  if (task && task !== last) setLast(task)
  const shown = task ?? last
  return useMemo(
    () =>
      template && !shown
        ? formFromTemplate(template, target, language, now)
        : formFromTask(shown, target, now),
    [shown, template, target, language, now],
  )
}

/** The first that is known, for good: lists change their order while a form is open. */
function useDefaultTarget(tarnbotId: string | null | undefined): string {
  const firstProject = useInWorkspace(({ projects }) => projects[0]?.id)
  const firstTarget = useTaskTargets().targets.find(({ offered }) => offered)?.id
  // Right after the pairing the projects may still be on their way.
  const { catalogIsCurrent } = useConnection()
  const found = tarnbotId || firstProject || (catalogIsCurrent && firstTarget) || ''
  const [target, setTarget] = useState(found)
  if (!target && found) setTarget(found)
  return target || found
}
