// Converts skills to items for the list of apps, and updates the list of disabled skills.

import type { ServicePluginsState, SkillCatalogEntry } from './appResponseShapes'
import type { AppItem, AppItemState } from './appsListingTypes'
import { httpUrlOrNull } from './webUrls'

/**
 * Maps a skill's scope to its label, and to the agent (`provider`) that reads the skill. Without `provider`, the
 * default agent reads it.
 */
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
  serviceSkills: ServicePluginsState['skills'] = [],
  disabledNames: readonly string[] = [],
  defaultProvider = 'claudeAgent',
): AppItem[] {
  // Leave out duplicates, and the skills of services, because they are shown with their service.
  const pathsToSkip = new Set(serviceSkills.map(({ path }) => path))
  const disabledKeys = new Set(disabledNames.map(skillNameKey))
  const items: AppItem[] = []
  for (const skill of skills) {
    if (pathsToSkip.has(skill.path)) continue
    pathsToSkip.add(skill.path)
    items.push(skillItem(skill, skillState(skill, disabledKeys), defaultProvider))
  }
  return items
}

const skillState = ({ enabled, name }: SkillCatalogEntry, disabledKeys: ReadonlySet<string>): AppItemState =>
  enabled && !disabledKeys.has(skillNameKey(name)) ? 'connected' : 'disabled'

function skillItem(skill: SkillCatalogEntry, state: AppItemState, defaultProvider: string): AppItem {
  const { name, path, interface: presentation } = skill
  const scope = SKILL_SCOPES.get(skill.scope?.trim().toLowerCase() ?? '')
  const source = scope?.label ?? skill.scope
  const url = httpUrlOrNull(presentation?.iconSmallUrl)
  return {
    id: `skill:${path}`,
    kind: 'skill',
    name: presentation?.displayName?.trim() || name,
    description: presentation?.shortDescription?.trim() || skill.description?.trim() || '',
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

export function skillNameKey(nameInAnyCase: string): string {
  return nameInAnyCase.trim().toLowerCase()
}

/** Returns the list of disabled skills after turning one on or off. */
export function withSkillSwitched(disabledNames: readonly string[], name: string, enable: boolean): string[] {
  const disabledKeys = new Set(disabledNames.map(skillNameKey))
  if (enable) disabledKeys.delete(skillNameKey(name))
  else disabledKeys.add(skillNameKey(name))
  disabledKeys.delete('')
  return [...disabledKeys].sort()
}
