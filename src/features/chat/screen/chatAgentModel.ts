// Determines the agent and model of a chat, as shown in its header and in the model chip.

import { isHotEffort, thinkingWords } from '@/features/models/effort/reasoningEffort'
import { effortSetting } from '@/features/models/modelSettings'
import { accountForHarness, resolveModelId } from '@/features/models/picker/effectiveModelChoice'
import { modelsForAccount } from '@/features/models/picker/modelRows'
import type { ModelPickWithName } from '@/features/sessions/choice/defaultModels'
import type { SessionSettingsAndActions } from '@/features/sessions/choice/useSessionChoice'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'

/** Shown when neither the chat nor the computer names a model. */
const PRODUCT_NAME = 'Tarn'

export interface DisplayedAgentAndModel {
  /**
   * Can be undefined although `label` names an agent, because the label may also fall back to the
   * computer's current agent.
   */
  harness: string | undefined
  /** Undefined for the agent's default account. */
  accountId: string | undefined
  /**
   * Not empty: the product name is the last fallback.
   */
  label: string
  /** Tarn runs this model itself, so the chip shows Tarn's logo. */
  tarnManaged?: boolean
  /**
   * True as soon as the model has an effort setting, even if no value is known. `effortLabel` is
   * then absent.
   */
  hasEffort: boolean
  effortLabel?: string
  effortHot?: boolean
}

export interface DescribeChatModelOptions {
  project: Project
  /**
   * Only a new chat may take its agent from `catalog.current`.
   */
  isNewChat: boolean
  choice: Pick<SessionSettingsAndActions, 'chosen' | 'accounts'>
  /**
   * Null when there is no catalog. The label then relies on the choice and the project alone.
   */
  catalog: ModelCatalog | null
}

/**
 * Tests only the start and ignores case, so it matches both the id `default` and the name `Default
 * (recommended)`.
 */
const isDefaultName = (text: string) => /^default/i.test(text)

/**
 * Works in three steps: find the agent and its account, find the model that this account would
 * really use, then derive the name and effort from that model's entry. The order matters, because
 * the list of models depends on the account, and the name depends on whether the model was
 * replaced.
 */
export function describeChatModel(input: DescribeChatModelOptions): DisplayedAgentAndModel {
  const { project, isNewChat, catalog, choice } = input
  const { chosen } = choice
  const current = catalog?.current
  const harness = harnessOfChat(input)
  // The agent whose model is shown. Unlike `harness`, it always falls back to the agent in `catalog.current`.
  const displayedHarness = harness ?? current?.harness
  // The empty string means that nobody names a model. It counts as unnamed below, so the account's
  // first model can stand in.
  const model = chosen?.pick.model ?? current?.model ?? project.defaultModel ?? ''
  const { accounts } = choice
  const selection = { catalog, chosen: chosen?.pick, accounts, exists: !isNewChat }
  const accountId = displayedHarness ? accountForHarness(selection, displayedHarness) : undefined

  const models = catalog?.models ?? []
  const accountModels =
    catalog && displayedHarness ? modelsForAccount(catalog, displayedHarness, accountId) : []
  // May differ from `model`. For example, `gone` with the account `codex_tarn` becomes
  // `gpt-6-luna` in the tests.
  const effectiveModelId =
    catalog && displayedHarness ? resolveModelId(catalog, model, displayedHarness, accountId) : model
  const isUnnamed = effectiveModelId === '' || isDefaultName(effectiveModelId)
  // Searches the account's own list first, since a model may be listed there and not in `models`.
  // The first model stands in only for an unnamed one; an unknown id gets no entry, so no other
  // model's effort is shown for it.
  const modelEntry =
    accountModels.find(({ id }) => id === effectiveModelId) ??
    models.find(({ id }) => id === effectiveModelId) ??
    (isUnnamed ? accountModels[0] : undefined)

  // A function, so the lookup runs only if there is no chosen name.
  const currentModelName = () =>
    (accountModels.find(({ id }) => id === current?.model) ?? models.find(({ id }) => id === current?.model))
      ?.name ?? (isUnnamed ? accountModels[0]?.name : undefined)
  const chosenName = chosen && displayedModelName(chosen, modelEntry)
  // If the model was replaced, the chosen name would describe the wrong one, so only the entry's
  // name or the new id is used.
  const modelName =
    effectiveModelId !== model
      ? (modelEntry?.name ?? effectiveModelId)
      : (chosenName ?? currentModelName() ?? project.defaultModelName ?? project.defaultModel ?? '')
  const harnessLabel = catalog?.harnesses.find(({ id }) => id === displayedHarness)?.label
  // Uses `||`, so an empty label also falls through. `Default (recommended)` gives way to `Codex`,
  // and without a catalog to `Tarn`.
  const label = (modelName && !isDefaultName(modelName) ? modelName : harnessLabel) || PRODUCT_NAME
  return {
    harness,
    accountId,
    label,
    ...(modelEntry && { tarnManaged: modelEntry.tarnManaged === true }),
    ...effortFieldsOf(modelEntry, chosen?.pick.modelSettings ?? current?.modelSettings),
  }
}

/** Returns the model's name for display. If `name` is only the model's id, returns the name in `entry`. */
export const displayedModelName = (
  { name, pick }: ModelPickWithName,
  entry: ModelEntry | undefined,
): string => (name === pick.model && entry?.id === name && entry.name) || name

/**
 * An existing chat without a choice skips the computer's current agent, which need not be the one
 * that this chat runs on, and uses the project's default.
 */
function harnessOfChat({
  project,
  isNewChat,
  choice,
  catalog,
}: DescribeChatModelOptions): string | undefined {
  return (
    choice.chosen?.pick.harness ??
    (isNewChat ? catalog?.current.harness : undefined) ??
    project.defaultHarness
  )
}

export function effortFieldsOf(
  entry: ModelEntry | undefined,
  settings: Readonly<Record<string, string>> | undefined,
): Pick<DisplayedAgentAndModel, 'hasEffort' | 'effortLabel' | 'effortHot'> {
  const effort = effortSetting(entry)
  if (!effort) return { hasEffort: false }
  // A stored value wins over the entry's value, even if it is empty. `Object.hasOwn` keeps
  // inherited properties such as `constructor` from being read as settings.
  const value = settings && Object.hasOwn(settings, effort.id) ? settings[effort.id] : effort.value
  if (!value) return { hasEffort: true }
  // A value that is not among the options, perhaps from another model's settings, is passed on as
  // its own label.
  const option = effort.options.find(each => each.value === value)
  return {
    hasEffort: true,
    effortLabel: thinkingWords(value, option?.label ?? value),
    ...(isHotEffort(value) && { effortHot: true }),
  }
}
