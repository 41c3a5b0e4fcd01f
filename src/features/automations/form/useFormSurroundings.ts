// What a form is shown with besides its own fields.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { draftModel } from '@/features/models/modelSettings'
import { useModelName } from '@/features/models/useModelName'
import { useTaskTargets } from '../useTaskTargets'
import type { FormSurroundings } from './fields'
import type { TaskForm } from './taskForm'

export function useFormSurroundings(
  form: TaskForm,
  task: AutomationTask | null | undefined,
  { needsModels = true } = {},
): FormSurroundings {
  const places = useTaskTargets()
  // An empty `projectId` becomes null, and so does a filled one if `needsModels` is false. The
  // hook itself runs on each render either way, as React requires.
  const { catalog, error, refresh } = useModelCatalog(needsModels ? form.projectId || null : null)
  const modelName = useModelName(task?.modelSelection)
  // Without a task, null or undefined is passed on as it is, so `modelName` only ever accompanies
  // a real task.
  const model = draftModel(form, task && { ...task, modelName }, catalog)
  return { ...places, catalog, catalogError: error, readCatalog: refresh, model }
}
