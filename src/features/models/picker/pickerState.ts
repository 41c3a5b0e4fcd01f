// What runs a chat, worked out of what the user picked and what the computer offers.
import { resolveMobileModelSelection } from '@/tarn/models/managedAccount'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import { accountForModel } from '@/tarn/models/modelLists'
import { type EffortChoice, isHotEffort } from '../effort/effort'
import { effortSetting, fastSetting, type ModelPick, otherSettings, settingValue } from '../modelSettings'
import { isSameCatalogModel, modelsForAccount, selectedAccountId } from './modelRows'

export interface ModelPickerInputs {
  catalog: ModelCatalog | null
  /** What the user picked, or what new chats start with. */
  chosen: ModelPick | undefined
  /** The account that was picked for each agent. */
  accounts: ReadonlyMap<string, string | undefined>
  /** A chat that the computer has, not one that is about to start. */
  exists: boolean
}

/** The account to send for an agent; none leaves it to the computer. */
export function accountForHarness(inputs: ModelPickerInputs, harness: string): string | undefined {
  const candidates = [inputs.accounts.get(harness), computerAccountId(inputs, harness)]
  return candidates.find(account => account && account !== 'default')
}

/** A chat has an account of its own. While that isn't known, the selected one must not take its place. */
function computerAccountId(
  { catalog, chosen, exists }: ModelPickerInputs,
  harness: string,
): string | undefined {
  if (exists && catalog?.current.harness === harness) return catalog.current.providerAccountId
  const pick = chosen ?? catalog?.current
  const selected = selectedAccountId(catalog, harness)
  if (!catalog || pick?.harness !== harness) return selected
  return accountForModel(pick.model, selected, confirmedModelsByAccount(catalog, harness))
}

function confirmedModelsByAccount({ told = [], modelsByAccount = {} }: ModelCatalog, harness: string) {
  const ofHarness = (entry: ModelEntry) => entry.harness === harness
  return new Map(told.map(account => [account, idsOf((modelsByAccount[account] ?? []).filter(ofHarness))]))
}

const idsOf = (entries: readonly ModelEntry[]) => entries.map(({ id }) => id)

/** The account that lists show as chosen. */
export function displayedAccountId(inputs: ModelPickerInputs, harness: string): string {
  return inputs.accounts.get(harness) ?? computerAccountId(inputs, harness) ?? 'default'
}

/** The picked model, or the one that a managed account runs in its place. */
export function effectiveModelPick(inputs: ModelPickerInputs): ModelPick | undefined {
  const { catalog } = inputs
  const pick = inputs.chosen ?? catalog?.current
  if (!pick || !catalog) return pick
  const model = resolveModelId(catalog, pick.model, pick.harness, accountForHarness(inputs, pick.harness))
  return model === pick.model ? pick : { ...pick, model }
}

/** While nobody told what the account offers, the model stays. */
export function resolveModelId(
  catalog: ModelCatalog,
  model: string,
  harness: string,
  accountId?: string,
): string {
  const { told, accountLane } = catalog
  if (!told || (accountId && !told.includes(accountId))) return model
  const offered = modelsForAccount(catalog, harness, accountId)
  const entry = offered.find(({ id }) => id === model)
  return resolveMobileModelSelection({
    model,
    harness,
    accountId,
    tarnManaged: entry ? entry.tarnManaged === true : offered.some(({ tarnManaged }) => tarnManaged),
    accountLane,
    enabledModelIds: idsOf(offered),
  })
}

/** A model that the catalog lacks borrows the settings of its agent's first one. */
export function modelEntryFor(
  catalog: ModelCatalog | null,
  choice: ModelPick | undefined,
  accountId?: string,
): ModelEntry | undefined {
  if (!catalog || !choice) return undefined
  const offered = modelsForAccount(catalog, choice.harness, accountId)
  return offered.find(entry => isSameCatalogModel(entry, choice)) ?? offered[0]
}

export interface ModelSettingOption {
  id: string
  label: string
  value: string
  choices: EffortChoice[]
  /** "slider" is the effort, "switch" is off or on; without one it is a plain list. */
  control?: 'slider' | 'switch'
}

/** Effort, fast mode, then the model's other settings in its own order. */
export function settingOptions(
  model: ModelEntry | undefined,
  choice: ModelPick,
  labels: { fast: string; off: string; on: string },
): ModelSettingOption[] {
  const effort = effortSetting(model)
  const fast = fastSetting(model)
  return [
    ...(effort
      ? [
          {
            id: effort.id,
            label: effort.label,
            value: settingValue(choice, effort),
            choices: effort.options.map(option => ({
              ...option,
              ...(isHotEffort(option.value) && { warm: true }),
            })),
            control: 'slider' as const,
          },
        ]
      : []),
    ...(fast
      ? [
          {
            id: fast.setting.id,
            label: labels.fast,
            value: settingValue(choice, fast.setting),
            choices: [
              { value: fast.off, label: labels.off },
              { value: fast.on, label: labels.on },
            ],
            control: 'switch' as const,
          },
        ]
      : []),
    ...otherSettings(model).map(setting => ({
      id: setting.id,
      label: setting.label,
      value: settingValue(choice, setting),
      choices: setting.options,
    })),
  ]
}
