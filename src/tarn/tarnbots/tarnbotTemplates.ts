// Templates for new Tarnbots.
import type { TextKey } from '@/i18n'

/**
 * One choice offered for a new Tarnbot.
 */
export interface TarnbotTemplate {
  /**
   * A closed set, so a further template needs its ID added here before the list below compiles.
   * The type doesn't stop two entries from sharing an ID.
   */
  id: 'personal' | 'research' | 'projects'
  /**
   * The English wording is itself the key, here and in `instructions`, so rewording an entry below
   * also changes which text is looked up.
   */
  name: TextKey
  /** Key of the template's avatar. */
  face: string
  instructions: TextKey
}

/**
 * Read-only to the compiler, but not frozen when it runs.
 */
export const TARNBOT_TEMPLATES: readonly TarnbotTemplate[] = [
  {
    id: 'personal',
    name: 'Personal assistant',
    face: 'tarnbot-pebble',
    instructions:
      'Help me with research, writing, planning, and everyday work. Be concise, practical, and clear about what you have verified. Remember useful preferences with their sources. Use the skills I enable and ask when you need a decision.',
  },
  {
    id: 'research',
    name: 'Research partner',
    face: 'tarnbot-sprout',
    instructions:
      'Be my research partner. Find primary sources, compare evidence, distinguish facts from assumptions, and give me useful conclusions with sources. Keep research notes and suggest follow-ups only when they help.',
  },
  {
    id: 'projects',
    name: 'Project partner',
    face: 'tarnbot-orbit',
    instructions:
      'Help me move my projects forward. Understand the goal, inspect current work, use scoped worker threads when useful, track decisions and blockers, and report verified results. Preserve existing work and respect approvals.',
  },
]
