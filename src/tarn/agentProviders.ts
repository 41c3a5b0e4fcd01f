// The desktop and the phone name the same things differently: an agent is a provider there and a harness here,
// and the access it has is a permission mode there and a runtime mode here.
const HARNESS_BY_PROVIDER: ReadonlyMap<string, string> = new Map([
  ['codex', 'codex'],
  ['claudeAgent', 'claude'],
  ['cursor', 'cursor'],
  ['gemini', 'gemini'],
  ['antigravity', 'antigravity'],
  ['grok', 'grok'],
  ['opencode', 'opencode'],
  ['pi', 'pi'],
  ['hermes', 'hermes'],
  ['devin', 'devin'],
  ['omp', 'omp'],
  ['kimi', 'kimi'],
  ['minimax', 'minimax'],
  ['zcode', 'zcode'],
  ['droid', 'droid'],
])

const PROVIDER_BY_HARNESS: ReadonlyMap<string, string> = new Map(
  [...HARNESS_BY_PROVIDER].map(([provider, harness]) => [harness, provider]),
)

/** The providers that the phone works with, in the order of its lists. */
export const ACTIVE_PROVIDERS: readonly string[] = [
  'codex',
  'claudeAgent',
  'opencode',
  'grok',
  'cursor',
  'antigravity',
  'pi',
  'omp',
  'devin',
  'hermes',
]

/** Names as people know them; a provider without one is shown by its id. */
export const PROVIDER_LABELS: ReadonlyMap<string, string> = new Map([
  ['codex', 'Codex'],
  ['claudeAgent', 'Claude'],
  ['opencode', 'OpenCode'],
  ['grok', 'Grok'],
  ['cursor', 'Cursor'],
  ['antigravity', 'Antigravity'],
  ['pi', 'Pi'],
  ['omp', 'Oh My Pi'],
  ['devin', 'Devin'],
  ['hermes', 'Hermes'],
  ['kimi', 'Kimi'],
  ['minimax', 'MiniMax'],
  ['zcode', 'Z Code'],
  ['gemini', 'Gemini'],
  ['droid', 'Droid'],
])

export function harnessOf(provider: string): string {
  return HARNESS_BY_PROVIDER.get(provider) ?? provider
}

export function providerOf(harness: string): string {
  return PROVIDER_BY_HARNESS.get(harness) ?? harness
}

export type RuntimeMode = 'supervised' | 'auto' | 'full-access'
export type PermissionMode = 'approval-required' | 'auto' | 'full-access'

const PERMISSION_MODES: readonly string[] = [
  'approval-required',
  'auto',
  'full-access',
] satisfies PermissionMode[]
/** What this version doesn't know may be more than all it knows. */
export const permissionLevelOf = (permissionMode: string) =>
  PERMISSION_MODES.includes(permissionMode)
    ? PERMISSION_MODES.indexOf(permissionMode)
    : PERMISSION_MODES.length

/**
 * The phone's mode for a desktop's permission mode. The phone's own "supervised" would become full access, which the type
 * refuses: a value of either kind goes through `tarnRuntimeMode` first.
 */
export function runtimeModeOf<Mode extends string>(
  permissionMode: Exclude<Mode, 'supervised'> | null | undefined,
): RuntimeMode {
  if (permissionMode === 'approval-required') return 'supervised'
  return permissionMode === 'auto' ? 'auto' : 'full-access'
}

/** The permission mode to send to the desktop. What it does not know becomes the most careful one. */
export function tarnRuntimeMode(runtimeMode: string | null | undefined): PermissionMode {
  return runtimeMode === 'auto' || runtimeMode === 'full-access' ? runtimeMode : 'approval-required'
}

const PROJECT_PALETTE = ['#FF5E4B', '#4C8DF6', '#36B37E', '#F5A623', '#9B6BF2', '#1FB5C4', '#E5487E'] as const

/** Always the same colour for the same project. */
export function projectColor(projectId: string): string {
  let hash = 0
  for (let place = 0; place < projectId.length; place++) {
    hash = (Math.imul(hash, 31) + projectId.charCodeAt(place)) | 0
  }
  return PROJECT_PALETTE[Math.abs(hash) % PROJECT_PALETTE.length] ?? PROJECT_PALETTE[0]
}
