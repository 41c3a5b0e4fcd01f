// Which agent and model a chat runs on, as its chip and header show it.

import { isHotEffort, thinkingWords } from '@/features/models/effort/effort'
import { effortSetting } from '@/features/models/modelSettings'
import { modelsOfAccount } from '@/features/models/picker/modelRows'
import { accountForHarness, servedModel } from '@/features/models/picker/pickerState'
import type { NamedPick } from '@/features/sessions/choice/defaultModels'
import type { SessionChoiceValue } from '@/features/sessions/choice/useSessionChoice'
import type { Project } from '@/tarn/adapter/records'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'

/** Shown when neither the chat nor the computer names a model. */
const PRODUCT = 'Tarn'

export interface ChatModel {
  /**
   * The agent of the chat itself. It stays undefined for an existing chat with neither a pick nor
   * a project default, even if the computer has a current agent.
   */
  harness: string | undefined
  /** Undefined for the agent's own default. */
  accountId: string | undefined
  label: string
  /** Run by the product itself, which shows its own logo. */
  tarnManaged?: boolean
  hasEffort: boolean
  effortLabel?: string
  /**
   * Present only when true, so absence means an ordinary effort.
   */
  effortHot?: boolean
}

export interface ChatModelFacts {
  project: Project
  /**
   * Decides whether the computer's current agent may count as the chat's agent.
   */
  isNewChat: boolean
  choice: Pick<SessionChoiceValue, 'chosen' | 'accounts'>
  catalog: ModelCatalog | null
}

const saysDefault = (text: string) => /^default/i.test(text)

/**
 * Narrows down from agent to account to model, then names the result. Each step needs the one
 * before: the account selects the list of models, and the entry found there supplies the name, the
 * logo flag and the effort.
 */
export function chatModel(facts: ChatModelFacts): ChatModel {
  const { project, isNewChat, catalog, choice } = facts
  const { chosen } = choice
  const current = catalog?.current
  const harness = harnessOfChat(facts)
  // Used for lookups only. The result still reports `harness`, so a caller can tell that the
  // chat's own agent is unknown.
  const lookup = harness ?? current?.harness
  // `??` passes over only null and undefined, so an empty model id from an earlier source is kept
  // and counts as unnamed.
  const model = chosen?.pick.model ?? current?.model ?? project.defaultModel ?? ''
  const { accounts } = choice
  const asked = { catalog, chosen: chosen?.pick, accounts, exists: !isNewChat }
  const accountId = lookup ? accountForHarness(asked, lookup) : undefined

  const models = catalog?.models ?? []
  const ofHarness = catalog && lookup ? modelsOfAccount(catalog, lookup, accountId) : []
  // The model that the account serves in place of the requested one. Without a catalog or an agent
  // there is nothing to compare with, so the request stands.
  const effective = catalog && lookup ? servedModel(catalog, model, lookup, accountId) : model
  const isUnnamed = effective === '' || saysDefault(effective)
  // The account's list takes precedence over the general one if both have the id. An unknown but
  // real id leaves `entry` undefined, and the result then has no `tarnManaged` and no effort.
  const entry =
    ofHarness.find(({ id }) => id === effective) ??
    models.find(({ id }) => id === effective) ??
    (isUnnamed ? ofHarness[0] : undefined)

  // Resolves the computer's current model in the same order as `entry`. It is called only when
  // nothing was chosen.
  const nameOfCurrent = () =>
    (ofHarness.find(({ id }) => id === current?.model) ?? models.find(({ id }) => id === current?.model))
      ?.name ?? (isUnnamed ? ofHarness[0]?.name : undefined)
  const chosenName = chosen && nameOfChosen(chosen, entry)
  // A name that was stored with the pick fits only the requested model. Once another model is
  // served, its own name or id must be shown.
  const named =
    effective !== model
      ? (entry?.name ?? effective)
      : (chosenName ?? nameOfCurrent() ?? project.defaultModelName ?? project.defaultModel ?? '')
  const harnessLabel = catalog?.harnesses.find(({ id }) => id === lookup)?.label
  // For a pick named `Other` this gives `Other`; for `Default (recommended)` with the agent
  // `codex` it gives `Codex`; with no name and no catalog it gives `Tarn`.
  const label = (named && !saysDefault(named) ? named : harnessLabel) || PRODUCT
  return {
    harness,
    accountId,
    label,
    ...(entry && { tarnManaged: entry.tarnManaged === true }),
    ...effortOf(entry, chosen?.pick.modelSettings ?? current?.modelSettings),
  }
}

/** Until it has read its models, the computer names one by its id. */
export const nameOfChosen = ({ name, pick }: NamedPick, entry: ModelEntry | undefined): string =>
  (name === pick.model && entry?.id === name && entry.name) || name

/**
 * The pick comes first, then the computer's agent for new chats only, then the project's default.
 */
function harnessOfChat({ project, isNewChat, choice, catalog }: ChatModelFacts): string | undefined {
  return (
    choice.chosen?.pick.harness ??
    (isNewChat ? catalog?.current.harness : undefined) ??
    project.defaultHarness
  )
}

/**
 * Returns only the fields that apply, so the caller can spread them into its result without
 * setting undefined ones.
 */
export function effortOf(
  entry: ModelEntry | undefined,
  settings: Readonly<Record<string, string>> | undefined,
): Pick<ChatModel, 'hasEffort' | 'effortLabel' | 'effortHot'> {
  const effort = effortSetting(entry)
  if (!effort) return { hasEffort: false }
  // With `max` stored under `reasoningEffort` the result is `max`. Without an own property of that
  // id, it is the entry's value, such as `medium`.
  const value = settings && Object.hasOwn(settings, effort.id) ? settings[effort.id] : effort.value
  // The setting exists but has no value, so the effort can be offered without a label.
  if (!value) return { hasEffort: true }
  const option = effort.options.find(each => each.value === value)
  return {
    hasEffort: true,
    effortLabel: thinkingWords(value, option?.label ?? value),
    ...(isHotEffort(value) && { effortHot: true }),
  }
}
