import type { ModelSelection } from '@/tarn/live/records'
import { useLastCatalog } from './catalog/useModelCatalog'
import { nameOfSelected } from './picker/modelRows'

/** Of a model that something is set to. As long as the models aren't known, the computer's own word for it. */
export function useModelName(selection: ModelSelection | undefined): string {
  const catalog = useLastCatalog()
  return selection ? nameOfSelected(selection, catalog) : ''
}
