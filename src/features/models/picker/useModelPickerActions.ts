// The actions of a model picker: what happens when the user chooses a model, an agent or an access mode.
import { useEffect } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { AccessMode } from '@/features/sessions/choice/agentAccessModes'
import { providerOf } from '@/tarn/agentProviders'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { firstModelOf } from '../agentRows'
import { modelCacheOf } from '../catalog/useModelCatalog'
import { type ModelRow, modelsForAccount, selectedAccountId } from './modelRows'
import type { ModelPickerState } from './useModelPicker'

export interface ModelPickerActions {
  /** Selects the row's model. The default row selects the model that it stands for (`targetModel`). */
  chooseModel: (row: ModelRow) => void
  /** Selects the agent's first model. */
  chooseAgent: (harness: string) => void
  /** Resolves to false if the user cancels the warning about full access. */
  choosePermission: (mode: AccessMode) => Promise<boolean>
}

export function useModelPickerActions(picker: ModelPickerState): ModelPickerActions {
  const { pairing } = useConnection()
  const { catalog, choice } = picker
  return {
    chooseModel: row => picker.pick(row.targetModel ?? row),
    chooseAgent(harness) {
      if (!catalog || harness === choice?.harness) return
      const account = picker.accountForHarness(harness)
      const first = firstModelOf(
        modelsForAccount(catalog, harness, account ?? selectedAccountId(catalog, harness)),
        harness,
      )
      if (first) picker.pick(first)
      const provider = providerOf(harness)
      const models = modelCacheOf(pairing)
      void models?.discoverProviderModels(provider, account)
      models?.prewarmProviderRuntime(provider, account)
    },
    choosePermission: ({ id }) => picker.pickAccess(id),
  }
}

interface ModelDiscoveryOptions {
  catalog: ModelCatalog | null
  harness?: string
  accountId?: string
}

/** While a picker is open, loads the models of the chosen account if they aren't known yet. */
export function useModelDiscovery(
  { catalog, harness, accountId }: ModelDiscoveryOptions,
  active = true,
): void {
  const { pairing } = useConnection()
  useEffect(() => {
    if (!active || !catalog || !harness) return
    // This effect may run often, but `discoverProviderModels` limits how often it sends a request.
    const explicitAccountId = accountId === 'default' ? undefined : accountId
    void modelCacheOf(pairing)?.discoverProviderModels(providerOf(harness), explicitAccountId)
  }, [active, catalog, harness, accountId, pairing])
}
