// What a form is shown with besides its own fields.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { draftModel } from '@/features/models/modelSettings'
import { useTaskTargets } from '../useTaskTargets'
import type { FormSurroundings } from './fields'
import type { TaskForm } from './taskForm'

export function useFormSurroundings(
  form: TaskForm | null,
  task: AutomationTask | null | undefined,
  { needsModels = true } = {},
): FormSurroundings {
  const targets = useTaskTargets()
  const { catalog, error } = useModelCatalog(needsModels && form ? form.projectId || null : null)
  return { targets, catalog, catalogError: error, model: form && draftModel(form, task, catalog) }
}
