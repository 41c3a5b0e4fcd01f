// Skills as items, and which of them are turned off.
import type { AppItem, AppState } from './records'
import type { ServicePluginsState, SkillCatalogEntry } from './shapes'
import { webUrl } from './webAddress'

/** Whose skill it is, by its scope; others are read by the agent that is asked anyway. */
const SKILL_SCOPES: ReadonlyMap<string, { label: string; provider?: string }> = new Map([
  ['tarn', { label: 'Tarn' }],
  ['claude', { label: 'Claude', provider: 'claudeAgent' }],
  ['codex', { label: 'Codex', provider: 'codex' }],
  ['cursor', { label: 'Cursor', provider: 'cursor' }],
  ['gemini', { label: 'Gemini', provider: 'gemini' }],
  ['antigravity', { label: 'Antigravity', provider: 'antigravity' }],
  ['opencode', { label: 'OpenCode', provider: 'opencode' }],
  ['pi', { label: 'Pi', provider: 'pi' }],
])

export function skillItems(
  skills: readonly SkillCatalogEntry[],
  ofServices: ServicePluginsState['skills'] = [],
  disabled: readonly string[] = [],
  defaultProvider = 'claudeAgent',
): AppItem[] {
  // Those of the services are listed with them.
  const taken = new Set(ofServices.map(({ path }) => path))
  const off = new Set(disabled.map(skillNameKey))
  const items: AppItem[] = []
  for (const skill of skills) {
    if (taken.has(skill.path)) continue
    taken.add(skill.path)
    items.push(itemOf(skill, stateOf(skill, off), defaultProvider))
  }
  return items
}

const stateOf = ({ enabled, name }: SkillCatalogEntry, off: ReadonlySet<string>): AppState =>
  enabled && !off.has(skillNameKey(name)) ? 'connected' : 'disabled'

function itemOf(skill: SkillCatalogEntry, state: AppState, defaultProvider: string): AppItem {
  const { name, path, interface: shown } = skill
  const scope = SKILL_SCOPES.get(skill.scope?.trim().toLowerCase() ?? '')
  const source = scope?.label ?? skill.scope
  const url = webUrl(shown?.iconSmallUrl)
  return {
    id: `skill:${path}`,
    kind: 'skill',
    name: shown?.displayName?.trim() || name,
    description: shown?.shortDescription?.trim() || skill.description?.trim() || '',
    category: 'skills',
    featured: false,
    icon: url ? { url } : {},
    state,
    signIn: 'none',
    ref: { kind: 'skill', provider: scope?.provider ?? defaultProvider, name, path },
    ...(source?.trim() && { source }),
    links: [],
    keywords: [name],
    ...(!skill.enabled && { manualOnly: true }),
  }
}

export function skillNameKey(name: string): string {
  return name.trim().toLowerCase()
}

/** The list of those that are turned off, after one more is switched. */
export function withSkillSwitched(disabled: readonly string[], name: string, enabled: boolean): string[] {
  const off = new Set(disabled.map(skillNameKey))
  if (enabled) off.delete(skillNameKey(name))
  else off.add(skillNameKey(name))
  off.delete('')
  return [...off].sort()
}
