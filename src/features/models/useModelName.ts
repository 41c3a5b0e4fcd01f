import type { ModelSelection } from '@/tarn/live/records'
import { useLatestModelCatalog } from './catalog/useModelCatalog'
import { modelNameOf } from './picker/modelRows'

/** Of a model that something is set to. As long as the models aren't known, the computer's own word for it. */
export function useModelName(selection: ModelSelection | undefined): string {
  const catalog = useLatestModelCatalog()
  return selection ? modelNameOf(selection, catalog) : ''
}
