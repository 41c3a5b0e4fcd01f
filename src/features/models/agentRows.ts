// The agents of a computer, as rows to choose from.
import { t } from '@/i18n'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'

export interface AgentRow {
  harness: string
  name: string
  /** The number of models, or the reason why the agent can't be chosen. */
  line: string
  available: boolean
}

/** An agent that the computer knows, but that isn't in the model catalog. */
interface MissingAgent {
  harness: string
  name: string
  reason?: string
}

export function agentRows(
  { harnesses, models }: Pick<ModelCatalog, 'harnesses' | 'models'>,
  missing: readonly MissingAgent[] = [],
): AgentRow[] {
  const offered = harnesses.map(({ id, label }): AgentRow => {
    const modelCount = models.filter(({ harness }) => harness === id).length
    return { harness: id, name: label, line: t('{n} models', { n: modelCount }), available: modelCount > 0 }
  })
  const harnessIds = new Set(harnesses.map(({ id }) => id))
  // An agent with several accounts is in `missing` several times. List it only once for each reason.
  const others = missing.filter(
    ({ harness, reason }, index) =>
      !harnessIds.has(harness) &&
      missing.findIndex(other => other.harness === harness && other.reason === reason) === index,
  )
  return [
    ...offered,
    ...others.map(({ harness, name, reason = '' }) => ({ harness, name, line: reason, available: false })),
  ]
}

export function firstModelOf(models: readonly ModelEntry[], harness: string): ModelEntry | undefined {
  return models.find(model => model.harness === harness)
}
