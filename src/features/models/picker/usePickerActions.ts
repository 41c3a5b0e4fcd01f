// What a tap in a model picker does. For a chat that is about to start, every choice also becomes what new chats
// start with.
import { useEffect } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { AccessMode } from '@/features/sessions/choice/accessModes'
import { useDefaultModels } from '@/features/sessions/choice/defaultModels'
import { providerOf } from '@/tarn/agentProviders'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import { firstModelOf } from '../agentRows'
import { modelsOf } from '../catalog/useModelCatalog'
import { withModel } from '../modelSettings'
import { isSameCatalogModel, type ModelRow, modelsOfAccount, selectedAccount } from './modelRows'
import type { ModelPickerState, PickerOption } from './useModelPicker'

export interface PickerActions {
  /** A default row chooses the model that it stands for. */
  chooseModel: (row: ModelRow) => void
  /** Begins with the agent's first model. */
  chooseAgent: (harness: string) => void
  chooseValue: (option: PickerOption, value: string) => void
  /** False when the user shrank back from full access. */
  choosePermission: (mode: AccessMode) => Promise<boolean>
}

export function usePickerActions(
  picker: ModelPickerState,
  { sessionId }: { sessionId?: string },
): PickerActions {
  const { pairing } = useConnection()
  const defaults = useDefaultModels()
  const { catalog, choice } = picker
  const isNew = sessionId === undefined

  const pickModel = (entry: ModelEntry) => {
    if (!choice || isSameCatalogModel(entry, choice)) return
    picker.pick(entry)
    const { harness, model, modelSettings } = withModel(choice, entry)
    if (isNew) defaults.setModel({ pick: { harness, model, modelSettings }, name: entry.name })
  }

  return {
    chooseModel: row => pickModel(row.targetModel ?? row),
    chooseAgent(harness) {
      if (!catalog || harness === choice?.harness) return
      const account = picker.accountForHarness(harness)
      const first = firstModelOf(
        modelsOfAccount(catalog, harness, account ?? selectedAccount(catalog, harness)),
        harness,
      )
      if (first) pickModel(first)
      const provider = providerOf(harness)
      const models = modelsOf(pairing)
      void models?.discoverProviderModels(provider, account)
      models?.prewarmProviderRuntime(provider, account)
    },
    chooseValue(option, value) {
      option.onPick(value)
      if (!isNew || !choice) return
      const { harness, model } = choice
      const modelSettings = { ...choice.modelSettings, [option.id]: value }
      defaults.setModel({ pick: { harness, model, modelSettings }, name: picker.model?.name ?? model })
    },
    choosePermission: ({ id }) => picker.pickAccess(id),
  }
}

interface LookedAt {
  catalog: ModelCatalog | null
  harness?: string
  accountId?: string
}

/** Asks the computer for the newest models of the chosen agent while someone looks at them. */
export function useModelDiscovery({ catalog, harness, accountId }: LookedAt, active = true): void {
  const { pairing } = useConnection()
  useEffect(() => {
    if (!active || !catalog || !harness) return
    // The computer is asked only once in a while, however often this runs.
    const instance = accountId === 'default' ? undefined : accountId
    void modelsOf(pairing)?.discoverProviderModels(providerOf(harness), instance)
  }, [active, catalog, harness, accountId, pairing])
}
