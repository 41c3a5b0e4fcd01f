// The desktop runs each managed agent as a provider instance with a fixed id.
const OTHER_CLI_INSTANCE_IDS = [
  'claude_tarn',
  'opencode_tarn',
  'pi_tarn',
  'grok_tarn',
  'hermes_tarn',
  'kimi_tarn',
  'minimax_tarn',
  'zcode_tarn',
] as const

export const TARN_MANAGED_CLI_INSTANCE_IDS: readonly string[] = ['codex_tarn', ...OTHER_CLI_INSTANCE_IDS]

/** Includes "codex_byok", which uses the user's own API key, although this instance doesn't count as managed. */
export const TARN_MANAGED_PROVIDER_INSTANCE_IDS: readonly string[] = [
  'codex_tarn',
  'codex_byok',
  ...OTHER_CLI_INSTANCE_IDS,
]

const MANAGED_INSTANCE_IDS: ReadonlySet<unknown> = new Set(TARN_MANAGED_CLI_INSTANCE_IDS)

export function isTarnManagedInstanceId(providerInstanceId: unknown): providerInstanceId is string {
  return MANAGED_INSTANCE_IDS.has(providerInstanceId)
}
