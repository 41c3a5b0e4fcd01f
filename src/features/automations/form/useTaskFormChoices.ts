// Loads what a task's form needs besides its own values: projects, Tarnbots and models.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { draftModel } from '@/features/models/modelSettings'
import { useModelName } from '@/features/models/useModelName'
import { useTaskTargets } from '../useTaskTargets'
import type { TaskFormChoices } from './taskFields'
import type { TaskForm } from './taskForm'

/**
 * Combines three sources into the one object that the form's fields read: the targets for the
 * task, the model catalog of the chosen project, and the model resolved from the form, the task
 * and that catalog.
 */
export function useTaskFormChoices(
  form: TaskForm,
  task: AutomationTask | null | undefined,
  { needsModels = true } = {},
): TaskFormChoices {
  const targetsResult = useTaskTargets()
  // Passing null instead of a project covers two cases: the caller needs no models, or `projectId`
  // is still empty.
  const { catalog, error, refresh } = useModelCatalog(needsModels ? form.projectId || null : null)
  const modelName = useModelName(task?.modelSelection)
  // The task is passed on with its model's name added. Without a task, `draftModel` gets null or
  // undefined here.
  const model = draftModel(form, task && { ...task, modelName }, catalog)
  return { ...targetsResult, catalog, catalogError: error, reloadCatalog: refresh, model }
}
