import { harnessOf } from '@/tarn/agentProviders'
import type { ModelSelection } from '@/tarn/live/records'
import { useLastCatalog } from './catalog/useModelCatalog'

/** Of a model that something is set to. As long as the models aren't known, the computer's own word for it. */
export function useModelName(selection: ModelSelection | undefined): string {
  const models = useLastCatalog()?.models ?? []
  if (!selection) return ''
  const { provider, model } = selection
  const harness = harnessOf(provider)
  return models.find(entry => entry.id === model && entry.harness === harness)?.name ?? model
}
