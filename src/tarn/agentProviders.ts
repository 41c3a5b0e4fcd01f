// The desktop and the phone use different names. The desktop calls an agent a "provider" and its access level a
// "permission mode". The phone calls them "harness" and "runtime mode". The desktop's records and commands also have a
// field `runtimeMode`, but it contains a permission mode.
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

/** The providers that the phone supports, in the order in which lists show them. */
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

/** The names that users see. A provider without a name is shown by its id. */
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

export function harnessOf(agentProviderId: string): string {
  return HARNESS_BY_PROVIDER.get(agentProviderId) ?? agentProviderId
}

export function providerOf(agentHarnessId: string): string {
  return PROVIDER_BY_HARNESS.get(agentHarnessId) ?? agentHarnessId
}

export type RuntimePermissionMode = 'supervised' | 'auto' | 'full-access'
export type DesktopPermissionMode = 'approval-required' | 'auto' | 'full-access'

const PERMISSION_MODES: readonly string[] = [
  'approval-required',
  'auto',
  'full-access',
] satisfies DesktopPermissionMode[]
/** An unknown mode gets the highest level, because it might allow everything. */
export const permissionModeRank = (permissionMode: string) =>
  PERMISSION_MODES.includes(permissionMode)
    ? PERMISSION_MODES.indexOf(permissionMode)
    : PERMISSION_MODES.length

/**
 * Converts the desktop's permission mode to the phone's runtime mode. Don't pass a runtime mode: "supervised" would
 * become full access. If the value may be either kind, call `tarnRuntimeMode` first.
 */
export function runtimeModeOf<Mode extends string>(
  permissionMode: Exclude<Mode, 'supervised'> | null | undefined,
): RuntimePermissionMode {
  if (permissionMode === 'approval-required') return 'supervised'
  return permissionMode === 'auto' ? 'auto' : 'full-access'
}

/** Returns the permission mode to send to the desktop. Unknown values become the most restrictive mode. */
export function tarnRuntimeMode(phoneOrDesktopMode: string | null | undefined): DesktopPermissionMode {
  return phoneOrDesktopMode === 'auto' || phoneOrDesktopMode === 'full-access'
    ? phoneOrDesktopMode
    : 'approval-required'
}

const PROJECT_PALETTE = ['#FF5E4B', '#4C8DF6', '#36B37E', '#F5A623', '#9B6BF2', '#1FB5C4', '#E5487E'] as const

/** The same project always gets the same color. */
export function projectColor(projectId: string): string {
  let hash = 0
  for (let index = 0; index < projectId.length; index++) {
    hash = (Math.imul(hash, 31) + projectId.charCodeAt(index)) | 0
  }
  return PROJECT_PALETTE[Math.abs(hash) % PROJECT_PALETTE.length] ?? PROJECT_PALETTE[0]
}
