// What a form is shown with besides its own fields.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { draftModel } from '@/features/models/modelSettings'
import { modelName } from '@/tarn/adapter/rows'
import { useTaskTargets } from '../useTaskTargets'
import type { FormSurroundings } from './fields'
import type { TaskForm } from './taskForm'

export function useFormSurroundings(
  form: TaskForm,
  task: AutomationTask | null | undefined,
  { needsModels = true } = {},
): FormSurroundings {
  const places = useTaskTargets()
  const { pairing } = useConnection()
  const { catalog, error, refresh } = useModelCatalog(needsModels ? form.projectId || null : null)
  const named = task && pairing && { ...task, modelName: modelName(adapterFor(pairing), task.modelSelection) }
  const model = draftModel(form, named, catalog)
  return { ...places, catalog, catalogError: error, readCatalog: refresh, model }
}
