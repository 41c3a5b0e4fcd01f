// The model picker's lists as they are stored on the phone, so that the next start can show them at once.
import { entries, id, list, oneOf, optional, or, record, text } from '../shapes/shapes'
import type { ModelCatalog, ModelEntry, ModelSetting } from './modelCatalog'
import type { ProviderAccount } from './modelSelectionResolver'

const harness = record({ id, label: or(text, '') })
const setting = record<ModelSetting>({
  id,
  label: or(text, ''),
  kind: oneOf('select', 'toggle'),
  value: or(text, ''),
  options: or(list(record({ value: text, label: or(text, '') })), []),
  description: optional(text),
})
const entry = record<ModelEntry>({
  id,
  harness: id,
  name: or(text, ''),
  provider: optional(text),
  tarnManaged: optional(oneOf(true)),
  settings: or(list(setting), []),
})
/**
 * `provider` holds 'claude' or 'codex', the values of `ProviderAccount`, and not the agent id
 * 'claudeAgent'. The two flags accept just `true`, because `toProviderAccounts` leaves them out
 * instead of writing false.
 */
const account = record<ProviderAccount>({
  id,
  provider: oneOf('claude', 'codex'),
  label: or(text, ''),
  isDefault: optional(oneOf(true)),
  isUnavailable: optional(oneOf(true)),
})
/**
 * Shared by the list of modes and the current mode below, so that both accept the same three
 * values.
 */
const runtimeMode = oneOf('supervised', 'auto', 'full-access')

/**
 * Only `harnesses`, `models` and `current` are declared with neither a default nor `optional`.
 * Inside `current`, every field has one or the other, and the default of the runtime mode is
 * 'supervised'.
 */
export const modelCatalogShape = record<ModelCatalog>({
  harnesses: list(harness),
  models: list(entry),
  modelsByAccount: optional(entries(list(entry))),
  told: optional(list(id)),
  runtimeModes: or(list(record({ id: runtimeMode, label: or(text, ''), hint: or(text, '') })), []),
  accounts: optional(list(account)),
  selectedAccounts: optional(record({ claude: optional(text), codex: optional(text) })),
  accountLane: optional(text),
  current: record({
    harness: or(text, ''),
    model: or(text, ''),
    modelSettings: or(entries(text), {}),
    runtimeMode: or(runtimeMode, 'supervised'),
    providerAccountId: optional(text),
    interactionMode: or(oneOf('plan', 'default'), 'default'),
  }),
})
