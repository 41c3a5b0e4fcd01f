import type { ModelSelection } from '@/tarn/live/projectAndThreadRecords'
import { useLatestModelCatalog } from './catalog/useModelCatalog'
import { modelNameOf } from './picker/modelRows'

/** Returns the display name of a model. If the computer's models aren't known yet, returns the model's id. */
export function useModelName(selection: ModelSelection | undefined): string {
  const catalog = useLatestModelCatalog()
  return selection ? modelNameOf(selection, catalog) : ''
}
