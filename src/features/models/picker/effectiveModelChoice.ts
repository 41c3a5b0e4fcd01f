// Determines the model, account and settings of a chat from the user's choices and the computer's catalog.
import { resolveMobileModelSelection } from '@/tarn/models/managedAccountModels'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import { accountForModel } from '@/tarn/models/modelLists'
import { isHotEffort, type LabeledSettingValue } from '../effort/reasoningEffort'
import { effortSetting, fastSetting, type ModelPick, otherSettings, settingValue } from '../modelSettings'
import { isSameCatalogModel, modelsForAccount, selectedAccountId } from './modelRows'

export interface ModelPickerData {
  catalog: ModelCatalog | null
  /** The model that the user picked, or the default for new chats. */
  chosen: ModelPick | undefined
  /** The account that was picked for each agent. */
  accounts: ReadonlyMap<string, string | undefined>
  /** False for a chat that hasn't started yet. */
  exists: boolean
}

/** Returns the account to send to the computer for an agent. If undefined, the computer chooses the account. */
export function accountForHarness(data: ModelPickerData, harness: string): string | undefined {
  const candidates = [pickedAccountId(data, harness), computerAccountId(data, harness)]
  return candidates.find(account => account && account !== 'default')
}

/**
 * Returns the account that the user picked. For a new chat, ignores an account that the user has signed out of or
 * removed, if another one is selected. A cached catalog has no selected accounts, because its accounts may be outdated.
 */
function pickedAccountId(
  { accounts, catalog, exists }: ModelPickerData,
  harness: string,
): string | undefined {
  const picked = accounts.get(harness)
  if (exists || picked === 'default' || !selectedAccountId(catalog, harness)) return picked
  return catalog?.accounts?.every(({ id }) => id !== picked) ? undefined : picked
}

/**
 * Returns the account that the computer would use. An existing chat keeps its own account, so the result is undefined
 * if that account is unknown.
 */
function computerAccountId(
  { catalog, chosen, exists }: ModelPickerData,
  harness: string,
): string | undefined {
  if (exists && catalog?.current.harness === harness) return catalog.current.providerAccountId
  const pick = chosen ?? catalog?.current
  const selected = selectedAccountId(catalog, harness)
  if (!catalog || pick?.harness !== harness) return selected
  return accountForModel(pick.model, selected, upToDateModelIdsByAccount(catalog, harness))
}

function upToDateModelIdsByAccount(
  { told: upToDateAccounts = [], modelsByAccount = {} }: ModelCatalog,
  harness: string,
) {
  const ofHarness = (entry: ModelEntry) => entry.harness === harness
  return new Map(
    upToDateAccounts.map(account => [account, idsOf((modelsByAccount[account] ?? []).filter(ofHarness))]),
  )
}

const idsOf = (entries: readonly ModelEntry[]) => entries.map(({ id }) => id)

/** The account that is shown as selected. */
export function displayedAccountId(data: ModelPickerData, harness: string): string {
  return pickedAccountId(data, harness) ?? computerAccountId(data, harness) ?? 'default'
}

/** The chosen model, or its replacement if the account is managed by Tarn and runs another model instead. */
export function effectiveModelPick(data: ModelPickerData): ModelPick | undefined {
  const { catalog } = data
  const pick = data.chosen ?? catalog?.current
  if (!pick || !catalog) return pick
  const model = resolveModelId(catalog, pick.model, pick.harness, accountForHarness(data, pick.harness))
  return model === pick.model ? pick : { ...pick, model }
}

/**
 * Returns the model that actually runs, because an account managed by Tarn may replace the chosen one. Until the
 * computer has confirmed the account's models, returns `model` unchanged.
 */
export function resolveModelId(
  catalog: ModelCatalog,
  model: string,
  harness: string,
  accountId?: string,
): string {
  const { told: upToDateAccounts, accountLane } = catalog
  if (!upToDateAccounts || (accountId && !upToDateAccounts.includes(accountId))) return model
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

/**
 * Returns the catalog's entry for the chosen model. If there is none, returns the first model of the same agent, so
 * that there are settings to show.
 */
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
  choices: LabeledSettingValue[]
  /** "slider" for the effort, "switch" for a setting that is on or off. Otherwise the choices are shown as a list. */
  control?: 'slider' | 'switch'
}

/** Returns the model's settings as options: first effort and fast mode, then all others in their original order. */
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
